// A question about a passage of the notes holds it, although a model wrote it.

export const quotedPassage = (passage: string) => `\n\n“${passage}”`;

/** What the student wrote themselves. */
export const withoutPassage = (question: string) => question.replace(/\n\n“[\s\S]*”/, '');
