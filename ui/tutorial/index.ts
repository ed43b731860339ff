export { useTutorial } from './context.ts';
export { TutorialProvider } from './TutorialProvider.tsx';
