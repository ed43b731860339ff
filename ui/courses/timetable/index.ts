export { TimetablePage } from './TimetablePage.tsx';
