/** After so many, the code that reads a PDF has been optimised. */
const ROUNDS = 10;

/** In rounds, between which the first real lecture has its turn. */
export async function warmLecture(workingPdf: { warm(): Promise<void> }): Promise<void> {
  try {
    for (let round = 0; round < ROUNDS; round++) await workingPdf.warm();
  } catch {} // the first lecture tells of it
}
