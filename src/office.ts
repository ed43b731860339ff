import * as z from 'zod/mini';
import { getLocale, type Label, text } from '#messages/text';
import { bytesSchema, localeSchema, MAX_FILE_BYTES, textOf } from './fields.ts';

interface OfficeKind {
  /** The student's own program for such files. */
  program: Label;
  extensions: readonly string[];
  /** Its program must save those anew first: an added one is told why it fails, one of the course site stays as it is. */
  outdated?: readonly string[];
  /** Beside the documents that are made of a file that the student adds. */
  isOriginalKept: boolean;
}

/** The files that are studied as PDFs made of them, by what makes the PDF. */
export const officeKinds = {
  slides: {
    program: () => 'PowerPoint',
    extensions: ['pptx'],
    outdated: ['ppt'],
    isOriginalKept: false,
  },
  word: { program: () => 'Word', extensions: ['docx'], isOriginalKept: true },
  hangul: { program: text('Hangul', '한글'), extensions: ['hwp', 'hwpx'], isOriginalKept: true },
} satisfies Record<string, OfficeKind>;

export type OfficeKindName = keyof typeof officeKinds;
/** Those that are texts. Whatever reads or converts them has a table by these names. */
export type TextKindName = Exclude<OfficeKindName, 'slides'>;

const kinds: [OfficeKindName, OfficeKind][] = Object.entries(officeKinds) as [OfficeKindName, OfficeKind][];
const allExtensions = ({ extensions, outdated = [] }: OfficeKind) => [...extensions, ...outdated];
const endingIn = (extensions: readonly string[]) => new RegExp(`\\.(?:${extensions.join('|')})$`, 'i');

const keptKinds = kinds.flatMap(([, kind]) => (kind.isOriginalKept ? kind : []));
/** Files that are kept as they are, and converted when the student opens them. */
export const officeFileExtension = endingIn(keptKinds.flatMap(allExtensions));
export const presentationExtension = endingIn(allExtensions(officeKinds.slides));
/** Files of the course site that documents can be made of. */
export const studyCopyExtension = endingIn(kinds.flatMap(([, { extensions }]) => extensions));

export const officeKindOf = (filename: string): OfficeKindName | undefined =>
  kinds.find(([, kind]) => endingIn(allExtensions(kind)).test(filename))?.[0];

/** For the system's file dialog, which knows a presentation by its type too. */
export const acceptedFiles = [
  ...['application/pdf', '.pdf'],
  ...kinds.flatMap(([, kind]) => allExtensions(kind).map((extension) => `.${extension}`)),
  'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  'application/vnd.ms-powerpoint',
].join();

/** "PDF, PowerPoint, Word, or Hangul", for a sentence. */
export function studyFileNames({ withExtensions = false } = {}): string {
  const isEnglish = getLocale() === 'en';
  const names = kinds.map(([, { program, extensions, outdated }]) => {
    if (!withExtensions || outdated) return program(); // all files of that program will do
    const list = `(${extensions.map((extension) => `.${extension}`).join(', ')})`;
    return isEnglish ? `${program()} ${list}` : program() + list;
  });
  const all = ['PDF', ...names];
  return isEnglish ? new Intl.ListFormat('en', { type: 'disjunction' }).format(all) : all.join(', ');
}

const addedFile = {
  bytes: bytesSchema.check(
    z.refine(({ byteLength }) => byteLength > 0 && byteLength <= MAX_FILE_BYTES, 'Invalid or oversized file'),
  ),
  courseId: z.nullable(z.guid()),
  folderId: z.nullable(z.guid()),
  locale: localeSchema,
};

export const officeRequestSchema = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('import'),
    filename: textOf(1, 500).check(z.regex(officeFileExtension)),
    ...addedFile,
  }),
  z.object({
    action: z.literal('import-presentation'),
    /** Named in the notices that tell how far it is. */
    importId: z.guid(),
    filename: textOf(1, 500).check(z.regex(presentationExtension)),
    ...addedFile,
  }),
  z.object({ action: z.literal('originals') }),
  z.object({ action: z.literal('reveal'), documentId: z.guid() }),
]);

export type OfficeRequest = z.infer<typeof officeRequestSchema>;

export interface LibraryDocumentView {
  id: string;
  title: string;
  pageCount: number;
  createdAt: string;
  hasNotes: boolean;
  cardCount: number;
  questionCount: number;
  folderId: string | null;
  courseId: string | null;
}

export interface OfficeAnswers {
  import: LibraryDocumentView[];
  'import-presentation': LibraryDocumentView[];
  originals: string[];
  reveal: undefined;
}
