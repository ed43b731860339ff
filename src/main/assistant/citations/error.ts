/** An answer's references were refused. The message is written for the model, which gets one more attempt. */
export class CitationValidationError extends Error {}

export const outsideEvidence = () =>
  new CitationValidationError('The answer referenced a source outside its supplied evidence.');
