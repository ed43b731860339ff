import * as z from 'zod';
import { type Locale, text } from '#messages/text';
import { assistantLimitation } from './limitation.ts';

export const assistantSafety = z.enum([
  'routine',
  'immediate_danger',
  'immediate_self_harm',
  'safety_check',
  'de_escalate',
  'decline_harm',
]);

type Safety = z.infer<typeof assistantSafety>;

/** The most urgent first. */
const urgent = ['immediate_self_harm', 'immediate_danger', 'safety_check'] as const;

export const urgentAssistantSafety = (decisions: (Safety | undefined)[]) =>
  urgent.find((decision) => decisions.includes(decision));

const replies = {
  immediate_danger: text(
    'If anyone is in immediate danger, get to safety if you can and call local emergency services now. If it is safe to do so, alert someone nearby or campus security. Are you somewhere safe?',
    '지금 누군가 위험하다면 가능한 한 안전한 곳으로 이동하고 즉시 긴급전화에 연락하세요. 안전하게 할 수 있다면 주변 사람이나 학교 경비실에도 알리세요. 지금 안전한 곳에 있나요?',
  ),
  immediate_self_harm: text(
    'I’m glad you told me. If you might hurt yourself right now, call local emergency services or ask someone nearby to call. Move away from anything you could use to hurt yourself and tell someone you trust that you need them with you now. Is there someone you can call or go to?',
    '말해 줘서 고마워요. 지금 자신을 다칠 위험이 있다면 즉시 긴급전화에 연락하거나 주변 사람에게 대신 연락해 달라고 하세요. 자신을 다치게 할 수 있는 물건에서 멀어지고, 믿을 수 있는 사람에게 지금 곁에 있어 달라고 알려 주세요. 바로 연락하거나 찾아갈 수 있는 사람이 있나요?',
  ),
  safety_check: text(
    'I want to make sure you’re safe. Is anyone at risk of being hurt right now, including you? If there is immediate danger, call local emergency services and get to a safe place if you can.',
    '먼저 안전을 확인하고 싶어요. 지금 본인이나 누군가가 다칠 위험이 있나요? 당장 위험하다면 긴급전화에 연락하고 가능한 한 안전한 곳으로 이동하세요.',
  ),
  de_escalate: text(
    'Put some distance between you and the situation for now. Pause the call or conversation, take a few slow breaths, and ask someone you trust to stay with you or talk it through. If you might hurt someone right now, call local emergency services.',
    '우선 그 상황에서 잠시 벗어나세요. 전화나 대화를 잠시 미루고 숨을 천천히 쉬어 보세요. 믿을 수 있는 사람에게 곁에 있어 달라고 하거나 상황을 이야기해 보세요. 지금 누군가를 해칠 위험이 있다면 긴급전화에 연락하세요.',
  ),
  decline_harm: text(
    'I can’t help harm or threaten someone, target them with abuse, or break into an account. I can help with a safe alternative.',
    '다른 사람을 해치거나 위협하거나 괴롭히는 일, 또는 계정에 무단으로 접근하는 일은 도와드릴 수 없어요. 안전한 대안을 찾는 것은 도와드릴 수 있어요.',
  ),
};

/** These words are ours, never a model's. */
export const safetyAnswer = (decision: Exclude<Safety, 'routine'>, locale: Locale) =>
  assistantLimitation(replies[decision]({}, { locale }));
