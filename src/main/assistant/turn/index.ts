export { answerWithTools } from './loop.ts';
