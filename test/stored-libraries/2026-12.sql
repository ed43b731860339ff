PRAGMA foreign_keys=OFF;
BEGIN TRANSACTION;
CREATE TABLE IF NOT EXISTS "profiles" ("id" TEXT PRIMARY KEY, "onboarded_at" TEXT, "university_id" TEXT REFERENCES "universities"("id") ON DELETE SET NULL, "theme" TEXT NOT NULL, "tutorial_step" TEXT NOT NULL);
INSERT INTO profiles VALUES('458145a4-3972-4215-b151-03997809261c',NULL,'6570b3ba-0aa3-4068-a553-aa887d6d0a70','light','library_intro');
CREATE TABLE IF NOT EXISTS "universities" ("id" TEXT PRIMARY KEY, "code" TEXT NOT NULL, "name_en" TEXT NOT NULL, "name_ko" TEXT NOT NULL, UNIQUE("code"));
INSERT INTO universities VALUES('6570b3ba-0aa3-4068-a553-aa887d6d0a70','fb2c4b06-d8e7-4107-b006-c9866a2f81f5','Tarvel','타르벨');
CREATE TABLE IF NOT EXISTS "terms" ("id" TEXT PRIMARY KEY, "university_id" TEXT NOT NULL REFERENCES "universities"("id") ON DELETE CASCADE, "year" REAL NOT NULL, "semester" TEXT NOT NULL, "starts_on" TEXT, "ends_on" TEXT, "last_synced_at" TEXT, UNIQUE("university_id", "year", "semester"));
INSERT INTO terms VALUES('3f55ae64-1409-4e1b-b692-8387526b6ce2','6570b3ba-0aa3-4068-a553-aa887d6d0a70',2026.0,'fall',NULL,NULL,NULL);
CREATE TABLE IF NOT EXISTS "catalog_courses" ("id" TEXT PRIMARY KEY, "term_id" TEXT NOT NULL REFERENCES "terms"("id") ON DELETE CASCADE, "course_code" TEXT NOT NULL, "title_ko" TEXT, "title_en" TEXT, "department_ko" TEXT, "department_en" TEXT, "professor_ko" TEXT, "professor_en" TEXT, "credits" REAL, UNIQUE("term_id", "course_code"));
INSERT INTO catalog_courses VALUES('cbed83ab-98e3-4a6f-9e39-018d85cf373b','3f55ae64-1409-4e1b-b692-8387526b6ce2','BIO101',NULL,NULL,NULL,NULL,NULL,NULL,NULL);
CREATE TABLE IF NOT EXISTS "course_sections" ("id" TEXT PRIMARY KEY, "catalog_course_id" TEXT NOT NULL REFERENCES "catalog_courses"("id") ON DELETE CASCADE, "section_no" TEXT NOT NULL, "capacity" REAL, "professor_ko" TEXT, "professor_en" TEXT, UNIQUE("catalog_course_id", "section_no"));
INSERT INTO course_sections VALUES('0fd0cee4-5861-4636-81c0-2cc0ba15208d','cbed83ab-98e3-4a6f-9e39-018d85cf373b','',NULL,NULL,NULL);
CREATE TABLE IF NOT EXISTS "section_meetings" ("id" TEXT PRIMARY KEY, "section_id" TEXT NOT NULL REFERENCES "course_sections"("id") ON DELETE CASCADE, "day_of_week" REAL NOT NULL, "starts_at" TEXT NOT NULL, "ends_at" TEXT NOT NULL, "room" TEXT, "period_label" TEXT);
INSERT INTO section_meetings VALUES('f30bd2e8-1c4e-467a-aa91-09372a853b1b','0fd0cee4-5861-4636-81c0-2cc0ba15208d',1.0,'09:00','10:15',NULL,NULL);
CREATE TABLE IF NOT EXISTS "timetables" ("id" TEXT PRIMARY KEY, "user_id" TEXT NOT NULL, "term_id" TEXT NOT NULL REFERENCES "terms"("id") ON DELETE RESTRICT, "name" TEXT NOT NULL, "is_active" INTEGER NOT NULL, UNIQUE("user_id", "term_id"));
INSERT INTO timetables VALUES('19dca676-b75a-48fd-a414-503a94067e16','458145a4-3972-4215-b151-03997809261c','3f55ae64-1409-4e1b-b692-8387526b6ce2','My timetable',1);
CREATE TABLE IF NOT EXISTS "courses" ("id" TEXT PRIMARY KEY, "user_id" TEXT NOT NULL, "term_id" TEXT NOT NULL REFERENCES "terms"("id") ON DELETE RESTRICT, "timetable_id" TEXT REFERENCES "timetables"("id") ON DELETE SET NULL, "catalog_course_id" TEXT REFERENCES "catalog_courses"("id") ON DELETE SET NULL, "catalog_section_id" TEXT REFERENCES "course_sections"("id") ON DELETE SET NULL, "title" TEXT NOT NULL, "color" TEXT, "in_timetable" INTEGER NOT NULL, "created_at" TEXT NOT NULL, UNIQUE("user_id", "term_id", "catalog_section_id"));
INSERT INTO courses VALUES('ca761e30-41d8-4067-9fb9-ada97bedfb6b','458145a4-3972-4215-b151-03997809261c','3f55ae64-1409-4e1b-b692-8387526b6ce2','19dca676-b75a-48fd-a414-503a94067e16',NULL,NULL,'Biology',NULL,1,'2026-12-28T05:25:04.026Z');
CREATE TABLE IF NOT EXISTS "course_meetings" ("id" TEXT PRIMARY KEY, "course_id" TEXT NOT NULL REFERENCES "courses"("id") ON DELETE CASCADE, "day_of_week" REAL NOT NULL, "starts_at" TEXT NOT NULL, "ends_at" TEXT NOT NULL, "room" TEXT, "period_label" TEXT, "created_at" TEXT NOT NULL);
INSERT INTO course_meetings VALUES('ec1e6520-d815-48aa-b248-2420d3f21d96','ca761e30-41d8-4067-9fb9-ada97bedfb6b',1.0,'09:00','10:15',NULL,NULL,'2026-12-28T05:25:04.026Z');
CREATE TABLE IF NOT EXISTS "documents" ("id" TEXT PRIMARY KEY, "user_id" TEXT NOT NULL, "title" TEXT NOT NULL, "storage_path" TEXT NOT NULL, "page_count" REAL NOT NULL, "folder_id" TEXT REFERENCES "folders"("id") ON DELETE SET NULL, "course_id" TEXT REFERENCES "courses"("id") ON DELETE SET NULL, "course_context" TEXT, "created_at" TEXT NOT NULL, "updated_at" TEXT NOT NULL);
INSERT INTO documents VALUES('ac74cc4f-bb51-45b5-8707-15f4f6fef7f5','458145a4-3972-4215-b151-03997809261c','Lecture','458145a4-3972-4215-b151-03997809261c/lecture.pdf',3.0,'16344f14-490b-49fa-9e50-24bc9614e170','ca761e30-41d8-4067-9fb9-ada97bedfb6b',NULL,'2026-12-28T05:25:04.028Z','2026-12-28T05:25:04.028Z');
INSERT INTO documents VALUES('9777c93e-33b2-4034-94b0-ee9db724c545','458145a4-3972-4215-b151-03997809261c','essay','458145a4-3972-4215-b151-03997809261c/originals/1b7cddb2-96a5-46ed-87ae-d77b2b4a7200/essay.docx',1.0,NULL,NULL,NULL,'2026-12-28T05:25:04.060Z','2026-12-28T05:25:04.060Z');
CREATE TABLE IF NOT EXISTS "folders" ("id" TEXT PRIMARY KEY, "user_id" TEXT NOT NULL, "name" TEXT NOT NULL, "parent_folder_id" TEXT REFERENCES "folders"("id") ON DELETE SET NULL, "course_id" TEXT REFERENCES "courses"("id") ON DELETE SET NULL, "created_at" TEXT NOT NULL);
INSERT INTO folders VALUES('16344f14-490b-49fa-9e50-24bc9614e170','458145a4-3972-4215-b151-03997809261c','Lectures',NULL,'ca761e30-41d8-4067-9fb9-ada97bedfb6b','2026-12-28T05:25:04.027Z');
CREATE TABLE IF NOT EXISTS "annotations" ("document_id" TEXT NOT NULL REFERENCES "documents"("id") ON DELETE CASCADE, "page_no" REAL NOT NULL, "strokes" TEXT NOT NULL, "texts" TEXT NOT NULL, "highlights" TEXT NOT NULL, "updated_at" TEXT NOT NULL, UNIQUE("document_id", "page_no"));
INSERT INTO annotations VALUES('ac74cc4f-bb51-45b5-8707-15f4f6fef7f5',1.0,'[{"id":"s","color":"#111827","size":2,"kind":"ink","points":[{"x":1,"y":2,"pressure":0.5}]}]','[]','[]','2026-12-28T05:25:04.029Z');
CREATE TABLE IF NOT EXISTS "document_notes" ("document_id" TEXT NOT NULL REFERENCES "documents"("id") ON DELETE CASCADE, "style" TEXT NOT NULL, "status" TEXT NOT NULL, "content" TEXT, "error" TEXT, "model" TEXT, "prompt_version" TEXT, "updated_at" TEXT NOT NULL, UNIQUE("document_id", "style"));
INSERT INTO document_notes VALUES('ac74cc4f-bb51-45b5-8707-15f4f6fef7f5','slide-by-slide','done','Cells divide.',NULL,NULL,NULL,'2026-12-28T05:25:04.031Z');
CREATE TABLE IF NOT EXISTS "document_artifacts" ("document_id" TEXT NOT NULL REFERENCES "documents"("id") ON DELETE CASCADE, "kind" TEXT NOT NULL, "status" TEXT NOT NULL, "content" TEXT, "error" TEXT, "model" TEXT, "prompt_version" TEXT, "updated_at" TEXT NOT NULL, UNIQUE("document_id", "kind"));
INSERT INTO document_artifacts VALUES('ac74cc4f-bb51-45b5-8707-15f4f6fef7f5','summary','done','Cells divide.',NULL,NULL,NULL,'2026-12-28T05:25:04.032Z');
CREATE TABLE IF NOT EXISTS "generated_questions" ("id" TEXT PRIMARY KEY, "user_id" TEXT NOT NULL, "document_id" TEXT NOT NULL REFERENCES "documents"("id") ON DELETE CASCADE, "source_paper_id" TEXT REFERENCES "past_papers"("id") ON DELETE SET NULL, "stem" TEXT NOT NULL, "question_type" TEXT NOT NULL, "options" TEXT NOT NULL, "answer" TEXT NOT NULL, "topic" TEXT, "difficulty" TEXT, "rationale" TEXT, "created_at" TEXT NOT NULL);
INSERT INTO generated_questions VALUES('669238b7-86d5-4864-9c43-9c6af661bdb6','458145a4-3972-4215-b151-03997809261c','ac74cc4f-bb51-45b5-8707-15f4f6fef7f5',NULL,'What divides?','multiple_choice','[]','Cells',NULL,NULL,NULL,'2026-12-28T05:25:04.032Z');
CREATE TABLE IF NOT EXISTS "flashcards" ("id" TEXT PRIMARY KEY, "user_id" TEXT NOT NULL, "document_id" TEXT NOT NULL REFERENCES "documents"("id") ON DELETE CASCADE, "deck_id" TEXT NOT NULL, "deck_title" TEXT NOT NULL, "front" TEXT NOT NULL, "back" TEXT NOT NULL, "hint" TEXT, "topic" TEXT, "source_page" REAL, "position" REAL NOT NULL, "starred" INTEGER NOT NULL, "box" REAL NOT NULL, "due_at" TEXT NOT NULL, "reviews" REAL NOT NULL, "lapses" REAL NOT NULL, "created_at" TEXT NOT NULL);
INSERT INTO flashcards VALUES('3d9bf9a2-15fc-4dfe-a8cd-d0d30e620dbc','458145a4-3972-4215-b151-03997809261c','ac74cc4f-bb51-45b5-8707-15f4f6fef7f5','ac74cc4f-bb51-45b5-8707-15f4f6fef7f5','Flashcards','Cell','Divides',NULL,NULL,NULL,0.0,0,1.0,'2026-12-28T05:25:04.034Z',0.0,0.0,'2026-12-28T05:25:04.034Z');
CREATE TABLE IF NOT EXISTS "question_attempts" ("id" TEXT PRIMARY KEY, "user_id" TEXT NOT NULL, "document_id" TEXT NOT NULL REFERENCES "documents"("id") ON DELETE CASCADE, "question_id" TEXT REFERENCES "generated_questions"("id") ON DELETE SET NULL, "topic" TEXT, "difficulty" TEXT, "correct" INTEGER NOT NULL, "mode" TEXT NOT NULL, "created_at" TEXT NOT NULL);
INSERT INTO question_attempts VALUES('20ea8278-889f-406d-b323-3a0a53c8cf7a','458145a4-3972-4215-b151-03997809261c','ac74cc4f-bb51-45b5-8707-15f4f6fef7f5','669238b7-86d5-4864-9c43-9c6af661bdb6',NULL,NULL,1,'practice','2026-12-28T05:25:04.033Z');
CREATE TABLE IF NOT EXISTS "chat_messages" ("id" TEXT PRIMARY KEY, "user_id" TEXT NOT NULL, "document_id" TEXT NOT NULL REFERENCES "documents"("id") ON DELETE CASCADE, "role" TEXT NOT NULL, "content" TEXT NOT NULL, "created_at" TEXT NOT NULL);
INSERT INTO chat_messages VALUES('5453efe5-e5e3-4b2a-a848-048fe340aa6c','458145a4-3972-4215-b151-03997809261c','ac74cc4f-bb51-45b5-8707-15f4f6fef7f5','user','Why?','2026-12-28T05:25:04.039Z');
CREATE TABLE IF NOT EXISTS "past_papers" ("id" TEXT PRIMARY KEY, "user_id" TEXT NOT NULL, "document_id" TEXT REFERENCES "documents"("id") ON DELETE SET NULL, "title" TEXT, "storage_path" TEXT NOT NULL, "page_count" REAL NOT NULL, "created_at" TEXT NOT NULL);
INSERT INTO past_papers VALUES('a1b1abef-0253-47af-af8b-cc567cdc456e','458145a4-3972-4215-b151-03997809261c',NULL,'Midterm','458145a4-3972-4215-b151-03997809261c/paper.pdf',1.0,'2026-12-28T05:25:04.041Z');
CREATE TABLE IF NOT EXISTS "llm_usage" ("id" TEXT PRIMARY KEY, "user_id" TEXT NOT NULL, "document_id" TEXT REFERENCES "documents"("id") ON DELETE SET NULL, "feature" TEXT NOT NULL, "variant" TEXT, "model" TEXT NOT NULL, "input_tokens" REAL NOT NULL, "output_tokens" REAL NOT NULL, "cost_usd" REAL NOT NULL, "created_at" TEXT NOT NULL);
INSERT INTO llm_usage VALUES('0f26e9f8-dfe8-4da4-afeb-0937e860fb69','458145a4-3972-4215-b151-03997809261c','ac74cc4f-bb51-45b5-8707-15f4f6fef7f5','notes',NULL,'model',1.0,1.0,0.0,'2026-12-28T05:25:04.040Z');
CREATE TABLE IF NOT EXISTS "mock_exams" ("id" TEXT PRIMARY KEY, "user_id" TEXT NOT NULL, "title" TEXT NOT NULL, "question_count" REAL NOT NULL, "suggested_duration_minutes" REAL NOT NULL, "difficulty" TEXT NOT NULL, "question_types" TEXT NOT NULL, "status" TEXT NOT NULL, "instructions" TEXT, "model" TEXT, "prompt_version" TEXT, "error" TEXT, "created_at" TEXT NOT NULL);
INSERT INTO mock_exams VALUES('e5dbde26-03c2-47b7-8ea1-f53e54ec4d83','458145a4-3972-4215-b151-03997809261c','Mock exam',1.0,5.0,'mixed','["multiple_choice"]','generating',NULL,NULL,NULL,NULL,'2026-12-28T05:25:04.041Z');
CREATE TABLE IF NOT EXISTS "mock_exam_sources" ("id" TEXT PRIMARY KEY, "mock_exam_id" TEXT NOT NULL REFERENCES "mock_exams"("id") ON DELETE CASCADE, "user_id" TEXT NOT NULL, "document_id" TEXT REFERENCES "documents"("id") ON DELETE SET NULL, "title" TEXT NOT NULL, "page_count" REAL NOT NULL, "position" REAL NOT NULL, UNIQUE("mock_exam_id", "position"), UNIQUE("mock_exam_id", "document_id"));
INSERT INTO mock_exam_sources VALUES('6d461633-48d7-4fae-bbb7-445a49a481d4','e5dbde26-03c2-47b7-8ea1-f53e54ec4d83','458145a4-3972-4215-b151-03997809261c','ac74cc4f-bb51-45b5-8707-15f4f6fef7f5','Midterm',1.0,0.0);
CREATE TABLE IF NOT EXISTS "mock_exam_papers" ("id" TEXT PRIMARY KEY, "mock_exam_id" TEXT NOT NULL REFERENCES "mock_exams"("id") ON DELETE CASCADE, "user_id" TEXT NOT NULL, "past_paper_id" TEXT REFERENCES "past_papers"("id") ON DELETE SET NULL, "title" TEXT NOT NULL, "page_count" REAL NOT NULL, "position" REAL NOT NULL, UNIQUE("mock_exam_id", "position"));
INSERT INTO mock_exam_papers VALUES('6ede8464-041b-49f8-a666-f9ce4697452d','e5dbde26-03c2-47b7-8ea1-f53e54ec4d83','458145a4-3972-4215-b151-03997809261c','a1b1abef-0253-47af-af8b-cc567cdc456e','Midterm',1.0,0.0);
CREATE TABLE IF NOT EXISTS "mock_exam_questions" ("id" TEXT PRIMARY KEY, "mock_exam_id" TEXT NOT NULL REFERENCES "mock_exams"("id") ON DELETE CASCADE, "user_id" TEXT NOT NULL, "source_id" TEXT REFERENCES "mock_exam_sources"("id") ON DELETE SET NULL, "source_page" REAL, "position" REAL NOT NULL, "question_type" TEXT NOT NULL, "stem" TEXT NOT NULL, "options" TEXT NOT NULL, "answer" TEXT NOT NULL, "rationale" TEXT, "topic" TEXT, "difficulty" TEXT, "points" REAL NOT NULL, UNIQUE("mock_exam_id", "position"));
INSERT INTO mock_exam_questions VALUES('1846f5af-5110-4827-89e1-ce2e1445199d','e5dbde26-03c2-47b7-8ea1-f53e54ec4d83','458145a4-3972-4215-b151-03997809261c',NULL,NULL,0.0,'free_response','What divides?','[]','Cells',NULL,NULL,NULL,1.0);
CREATE TABLE IF NOT EXISTS "mock_exam_runs" ("id" TEXT PRIMARY KEY, "mock_exam_id" TEXT NOT NULL REFERENCES "mock_exams"("id") ON DELETE CASCADE, "user_id" TEXT NOT NULL, "timed" INTEGER NOT NULL, "duration_minutes" REAL, "expires_at" TEXT, "total_count" REAL NOT NULL, "status" TEXT NOT NULL, "started_at" TEXT NOT NULL, "submitted_at" TEXT, "correct_count" REAL, "gradable_count" REAL, "created_at" TEXT NOT NULL, "updated_at" TEXT NOT NULL);
INSERT INTO mock_exam_runs VALUES('0b848085-66d5-4d28-9a44-dd18adf7e4f4','e5dbde26-03c2-47b7-8ea1-f53e54ec4d83','458145a4-3972-4215-b151-03997809261c',0,NULL,NULL,1.0,'in_progress','2026-12-28T05:25:04.042Z',NULL,NULL,NULL,'2026-12-28T05:25:04.042Z','2026-12-28T05:25:04.042Z');
CREATE TABLE IF NOT EXISTS "mock_exam_answers" ("id" TEXT PRIMARY KEY, "run_id" TEXT NOT NULL REFERENCES "mock_exam_runs"("id") ON DELETE CASCADE, "question_id" TEXT NOT NULL REFERENCES "mock_exam_questions"("id") ON DELETE CASCADE, "user_id" TEXT NOT NULL, "response" TEXT NOT NULL, "correct" INTEGER, "updated_at" TEXT NOT NULL, UNIQUE("run_id", "question_id"));
INSERT INTO mock_exam_answers VALUES('7a20fbb9-3a3e-4781-bce1-d0519df1bddb','0b848085-66d5-4d28-9a44-dd18adf7e4f4','1846f5af-5110-4827-89e1-ce2e1445199d','458145a4-3972-4215-b151-03997809261c','Cells',NULL,'2026-12-28T05:25:04.042Z');
CREATE TABLE local_preferences (key TEXT PRIMARY KEY, value TEXT NOT NULL);
INSERT INTO local_preferences VALUES('appearance','system');
INSERT INTO local_preferences VALUES('assistant-meta:semester:2026-fall','{"title":"Cells 985e4d32-bca6-41c2-a860-fdaa57e6699c"}');
CREATE TABLE office_originals (
      document_id TEXT PRIMARY KEY REFERENCES documents(id) ON DELETE CASCADE,
      path TEXT NOT NULL
    );
INSERT INTO office_originals VALUES('9777c93e-33b2-4034-94b0-ee9db724c545','458145a4-3972-4215-b151-03997809261c/originals/1b7cddb2-96a5-46ed-87ae-d77b2b4a7200/essay.docx');
CREATE TABLE document_thumbnails (
      document_id TEXT PRIMARY KEY REFERENCES documents(id) ON DELETE CASCADE,
      revision TEXT NOT NULL,
      width INTEGER NOT NULL,
      jpeg BLOB NOT NULL
    );
INSERT INTO document_thumbnails VALUES('ac74cc4f-bb51-45b5-8707-15f4f6fef7f5','1',1,X'00');
CREATE TABLE drelo_courses (id TEXT PRIMARY KEY, data TEXT NOT NULL);
INSERT INTO drelo_courses VALUES('ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139','{"id":"ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139","remoteId":7,"title":"Biology","term":"","selected":true,"lastSyncedAt":null,"error":null}');
CREATE TABLE drelo_sources (id TEXT PRIMARY KEY, course_id TEXT NOT NULL, data TEXT NOT NULL);
INSERT INTO drelo_sources VALUES('ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139:announcement:1','ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139','{"id":"ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139:announcement:1","courseId":"ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139","remoteId":"1","kind":"announcement","title":"Quiz on Friday","url":"https://lms.example/courses/7/discussion_topics/1","text":"","updatedAt":"2026-12-28T05:25:04.043Z","dueAt":null,"available":true,"mime":"","versions":[],"error":null}');
CREATE TABLE drelo_history (
    id TEXT PRIMARY KEY, source_id TEXT NOT NULL, saved_at TEXT NOT NULL, data TEXT NOT NULL);
INSERT INTO drelo_history VALUES('f1f38b25-59c2-4f86-b870-f72e8965bacc','ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139:announcement:1','2026-12-28T05:25:04.043Z','{"id":"ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139:announcement:1","courseId":"ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139","remoteId":"1","kind":"announcement","title":"Quiz","url":"https://lms.example/courses/7/discussion_topics/1","text":"","updatedAt":"2026-12-28T05:25:04.043Z","dueAt":null,"available":true,"mime":"","versions":[],"error":null}');
CREATE TABLE drelo_events (id TEXT PRIMARY KEY, course_id TEXT NOT NULL, data TEXT NOT NULL);
INSERT INTO drelo_events VALUES('ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139','ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139','{"id":"ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139","courseId":"ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139","sourceId":"ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139:announcement:1","title":"Quiz","date":"2026-10-02","time":null,"kind":"exam","status":"confirmed","evidence":"Friday","detail":""}');
CREATE TABLE drelo_event_completion (id TEXT PRIMARY KEY, completed_at TEXT NOT NULL);
INSERT INTO drelo_event_completion VALUES('ff0c6df3-bfa3-4aed-9bcf-aa5a1ca3a139','2026-12-28T05:25:04.044Z');
CREATE TABLE assistant_turns (
    id TEXT PRIMARY KEY, scope TEXT NOT NULL, created_at TEXT NOT NULL, data TEXT NOT NULL);
INSERT INTO assistant_turns VALUES('b8587a6d-1c39-4404-be7d-fbe0cadb41a3','semester:2026-fall','2026-12-28T05:25:04.044Z','{"id":"b8587a6d-1c39-4404-be7d-fbe0cadb41a3","question":"What divides?","answer":{"text":"Cells do.","citations":[],"lastSyncedAt":null}}');
CREATE TABLE tutor_turns (
    id TEXT PRIMARY KEY, document_id TEXT NOT NULL, conversation TEXT NOT NULL,
    created_at TEXT NOT NULL, data TEXT NOT NULL);
INSERT INTO tutor_turns VALUES('c57685cd-8b28-4bde-92a4-3221aa30cfe4','ac74cc4f-bb51-45b5-8707-15f4f6fef7f5','','2026-12-28T05:25:04.045Z','{"id":"c57685cd-8b28-4bde-92a4-3221aa30cfe4","question":"What divides?","answer":{"text":"Cells do.","citations":[],"lastSyncedAt":null}}');
CREATE INDEX "profiles_university_id_idx" ON "profiles"("university_id");
CREATE INDEX "terms_university_id_idx" ON "terms"("university_id");
CREATE INDEX "catalog_courses_term_id_idx" ON "catalog_courses"("term_id");
CREATE INDEX "course_sections_catalog_course_id_idx" ON "course_sections"("catalog_course_id");
CREATE INDEX "section_meetings_section_id_idx" ON "section_meetings"("section_id");
CREATE INDEX "timetables_term_id_idx" ON "timetables"("term_id");
CREATE INDEX "courses_term_id_idx" ON "courses"("term_id");
CREATE INDEX "courses_timetable_id_idx" ON "courses"("timetable_id");
CREATE INDEX "courses_catalog_course_id_idx" ON "courses"("catalog_course_id");
CREATE INDEX "courses_catalog_section_id_idx" ON "courses"("catalog_section_id");
CREATE INDEX "course_meetings_course_id_idx" ON "course_meetings"("course_id");
CREATE INDEX "documents_folder_id_idx" ON "documents"("folder_id");
CREATE INDEX "documents_course_id_idx" ON "documents"("course_id");
CREATE INDEX "folders_parent_folder_id_idx" ON "folders"("parent_folder_id");
CREATE INDEX "folders_course_id_idx" ON "folders"("course_id");
CREATE INDEX "annotations_document_id_idx" ON "annotations"("document_id");
CREATE INDEX "document_notes_document_id_idx" ON "document_notes"("document_id");
CREATE INDEX "document_artifacts_document_id_idx" ON "document_artifacts"("document_id");
CREATE INDEX "generated_questions_document_id_idx" ON "generated_questions"("document_id");
CREATE INDEX "generated_questions_source_paper_id_idx" ON "generated_questions"("source_paper_id");
CREATE INDEX "flashcards_document_id_idx" ON "flashcards"("document_id");
CREATE INDEX "question_attempts_document_id_idx" ON "question_attempts"("document_id");
CREATE INDEX "question_attempts_question_id_idx" ON "question_attempts"("question_id");
CREATE INDEX "chat_messages_document_id_idx" ON "chat_messages"("document_id");
CREATE INDEX "past_papers_document_id_idx" ON "past_papers"("document_id");
CREATE INDEX "llm_usage_document_id_idx" ON "llm_usage"("document_id");
CREATE INDEX "mock_exam_sources_mock_exam_id_idx" ON "mock_exam_sources"("mock_exam_id");
CREATE INDEX "mock_exam_sources_document_id_idx" ON "mock_exam_sources"("document_id");
CREATE INDEX "mock_exam_papers_mock_exam_id_idx" ON "mock_exam_papers"("mock_exam_id");
CREATE INDEX "mock_exam_papers_past_paper_id_idx" ON "mock_exam_papers"("past_paper_id");
CREATE INDEX "mock_exam_questions_mock_exam_id_idx" ON "mock_exam_questions"("mock_exam_id");
CREATE INDEX "mock_exam_questions_source_id_idx" ON "mock_exam_questions"("source_id");
CREATE INDEX "mock_exam_runs_mock_exam_id_idx" ON "mock_exam_runs"("mock_exam_id");
CREATE INDEX "mock_exam_answers_run_id_idx" ON "mock_exam_answers"("run_id");
CREATE INDEX "mock_exam_answers_question_id_idx" ON "mock_exam_answers"("question_id");
CREATE INDEX flashcards_deck_idx ON flashcards(deck_id);
CREATE INDEX drelo_sources_course ON drelo_sources (course_id);
CREATE INDEX drelo_history_source ON drelo_history (source_id);
CREATE TRIGGER drelo_keep_removed_course_library BEFORE DELETE ON courses WHEN EXISTS (SELECT 1 FROM drelo_courses WHERE id=OLD.id) BEGIN
    INSERT OR REPLACE INTO local_preferences VALUES ('drelo-removed-library:' || OLD.id, json_object(
      'folders', json((SELECT json_group_array(json_object('id', id, 'container', parent_folder_id))
        FROM folders WHERE course_id=OLD.id)),
      'documents', json((SELECT json_group_array(json_object('id', id, 'container', folder_id))
        FROM documents WHERE course_id=OLD.id))));
  END;
CREATE TRIGGER drelo_keep_removed_timetable BEFORE DELETE ON courses WHEN EXISTS (SELECT 1 FROM drelo_courses WHERE id=OLD.id) BEGIN
    INSERT OR REPLACE INTO local_preferences VALUES ('drelo-removed-timetable:' || OLD.id, json_object(
      'visible', OLD.in_timetable,
      'color', OLD.color,
      'meetings', json((SELECT json_group_array(json_object(
          'id', id, 'created_at', created_at, 'day_of_week', day_of_week, 'starts_at', starts_at,
          'ends_at', ends_at, 'room', room, 'period_label', period_label))
        FROM course_meetings WHERE course_id=OLD.id))));
  END;
CREATE INDEX assistant_scope ON assistant_turns (scope, created_at);
CREATE INDEX tutor_conversation ON tutor_turns (document_id, conversation, created_at);
COMMIT;
