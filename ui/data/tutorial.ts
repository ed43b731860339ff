import { callLocalService } from './services.ts';

/** Returns the stored step, which is another one than `to` when the move wasn't allowed. */
export const advanceTutorialStep = callLocalService('lib/tutorial:advanceTutorialStep');
