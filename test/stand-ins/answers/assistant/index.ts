// The course assistant's model calls. Each is known by its schema, and gets its input as one line of JSON.
import type { Asked } from '../index.ts';
import type { Schema } from '../schema.ts';
import { answerFromDocument, answerFromPassages, filesByMeaning, latestFiles } from './materials.ts';
import { latestLectures, plan } from './plan.ts';
import { answerFromRecords, examScope } from './records.ts';

/** By the members of their schemas. */
const steps = {
  plan: 'courseContext',
  review: 'correction',
  records: 'gap',
  passages: 'needsMoreEvidence',
  document: 'pages announcementIds',
  examScope: 'decision topics',
  filesByMeaning: 'ids',
  filesByName: 'matches',
  group: 'items alternatives',
  reply: 'coverage',
};

/** `wording` is a general answer or the new wording of an earlier one. */
export type AssistantStep = keyof typeof steps | 'wording';

/**
 * A schema whose sole member is `text` fits no entry of `steps`, so it is settled first. For the
 * others the first entry wins whose listed members are all present: `document` needs both `pages`
 * and `announcementIds`, and extra members don't matter.
 */
export function assistantStep({ properties = {} }: Schema): AssistantStep | undefined {
  if (String(Object.keys(properties)) === 'text') return 'wording';
  const names = Object.keys(steps) as (keyof typeof steps)[];
  return names.find((name) => steps[name].split(' ').every((member) => member in properties));
}

const generalAdvice = {
  en: 'Start with whatever is due first, and go over its lecture before you begin.',
  ko: '마감이 가장 빠른 것부터, 관련 강의를 먼저 훑어본 뒤에 시작하세요.',
};

export function answerAssistant(step: AssistantStep, { text, language }: Asked): unknown {
  // Only the first line is parsed, so text after it is ignored; an empty first line makes
  // JSON.parse throw.
  const input = JSON.parse(text.split('\n')[0] ?? '');
  switch (step) {
    case 'plan':
      return plan(input, language);
    case 'review':
      return { decision: 'accept', tools: [] };
    case 'records':
      return answerFromRecords(input, language);
    case 'passages':
      return answerFromPassages(input, language);
    case 'document':
      return answerFromDocument(input, language);
    case 'examScope':
      return examScope(input);
    case 'filesByMeaning':
      return { ids: filesByMeaning(input.query, input.catalogue) };
    case 'filesByName':
      // One inner list for each reference, in the order asked, with one id at most; a name that
      // matches nothing keeps its place as an empty list.
      return {
        matches: input.references.map((name: string) => filesByMeaning(name, input.catalogue).slice(0, 1)),
      };
    case 'group':
      return latestFiles(input);
    case 'reply':
      return { coverage: latestLectures(input.reply) ?? null };
    case 'wording':
      // Shorter is without the introduction.
      return { text: input.prior?.replace(/^[^[]*?\n\n/, '') ?? generalAdvice[language] };
  }
}
