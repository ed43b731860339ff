import * as z from 'zod/mini';
import { bytesSchema, localeSchema, MAX_FILE_BYTES, textOf } from './fields.ts';

/** Documents that are converted to PDF before they are studied. */
export const officeFileExtension = /\.(?:docx|hwp|hwpx)$/i;
/** Files whose source is kept beside the PDF that is made from them. */
export const studyCopyExtension = /\.(?:pptx|docx|hwp|hwpx)$/i;

export const presentationExtension = /\.pptx?$/i;
export const isPresentationFile = (file: Pick<File, 'name'>) => presentationExtension.test(file.name);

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
