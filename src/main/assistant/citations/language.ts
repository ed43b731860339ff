import type { Locale } from '#messages/text';

const explicitRequest =
  /\b(?:answer|respond|reply|explain|write|say|summari[sz]e|translate)\b[^.!?\r\n]{0,120}?\bin(?:to)?\s+(?:English|Korean)\b|(?:영어|한국어|한글)로만?\s*(?:답|설명|작성|말|번역|요약|정리|바꿔|써)/gi;

const quotation = /`[^`]*`|"[^"]*"|“[^”]*”/g;

const englishOpener =
  /^\s*(?:please\s+)?(?:what|when|where|why|how|who|which|can|could|would|do|does|did|is|are|have|has|explain|summarize|compare|make|list|show|help|tell)\b/i;

/** The language in which a question is answered. Give it the student's own words, with nothing added. */
export function responseLocale(question: string, fallback: Locale): Locale {
  const request = question.match(explicitRequest)?.at(-1);
  if (request) return /English|영어/i.test(request) ? 'en' : 'ko';

  const own = question.replace(quotation, ' ');
  if (englishOpener.test(own)) return 'en';
  const english = own.match(/[A-Za-z]+/g)?.length ?? 0;
  const korean = own.match(/[가-힣]+/g)?.length ?? 0;
  if (korean > english) return 'ko';
  return english ? 'en' : fallback;
}
