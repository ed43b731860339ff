export { SummaryPanel } from './SummaryPanel.tsx';
export { warmUpNotes } from './warm-up.tsx';
