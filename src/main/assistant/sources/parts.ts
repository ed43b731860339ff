import type { DreloStore } from '../../drelo/index.ts';
import type { LocalDatabase } from '../../local/database/index.ts';
import type { LocalFiles } from '../../local/files.ts';
import type { PdfParser } from '../../local/parser/index.ts';
import type { TextIndex } from './text-index.ts';

export interface SourceParts {
  database: LocalDatabase;
  files: LocalFiles;
  store: DreloStore;
  textIndex: TextIndex;
  parser: PdfParser;
}
