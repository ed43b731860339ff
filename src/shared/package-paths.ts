// Word, PowerPoint and the web apps name the parts of a file as they like. Only the links between them say what is where.

/** Where the links of a part are stored, or without one, those of the package itself. */
export const linksPathOf = (path: string) => path.replace(/[^/]*$/, '_rels/$&.rels');

/** The path that a link's target means, which may begin at the part itself or at the top of the package. */
export function pathOfTarget(target: string, part: string): string {
  const steps = target.startsWith('/') ? [] : part.split('/').slice(0, -1);
  for (const step of target.split(/[\\/]/)) {
    if (step === '..') steps.pop();
    else if (step && step !== '.') steps.push(step);
  }
  return steps.join('/').replaceAll('%20', ' ');
}
