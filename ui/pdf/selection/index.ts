export { PdfTextSelectionLayer, type SelectionAction } from './PdfTextSelectionLayer.tsx';
