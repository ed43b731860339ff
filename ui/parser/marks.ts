// Loaded only for a page with marks, together with the font of their text boxes.
import 'pretendard/dist/web/variable/pretendardvariable-dynamic-subset.css';

export { drawMarks } from '../pdf/marks/index.ts';
