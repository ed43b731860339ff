export { TutorialProvider, useTutorial } from './TutorialProvider.tsx';
