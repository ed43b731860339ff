/*
 * Binds the local services for flashcards, questions and mock exams to their ids, so that they can
 * be called as plain functions. Nothing is sent until one of them is called. Callers have to look
 * for `error` in the answer, since an expected failure does not reject the promise.
 */
import { callLocalService } from './services.ts';

export const generateFlashcards = callLocalService('lib/flashcards:generateFlashcards');
export const generateQuestions = callLocalService('lib/questions:generateQuestions');
export const createMockExam = callLocalService('lib/mock-exams:createMockExam');
export const listMockExams = callLocalService('lib/mock-exams:listMockExams');
export const loadMockExam = callLocalService('lib/mock-exams:loadMockExam');
export const upgradeMockExamRichContent = callLocalService('lib/mock-exams:upgradeMockExamRichContent');
export const revealMockExamAnswers = callLocalService('lib/mock-exams:revealMockExamAnswers');
export const startMockExam = callLocalService('lib/mock-exams:startMockExam');
export const saveMockExamAnswer = callLocalService('lib/mock-exams:saveMockExamAnswer');
export const submitMockExam = callLocalService('lib/mock-exams:submitMockExam');
export const gradeMockExamWritten = callLocalService('lib/mock-exams:gradeMockExamWritten');
