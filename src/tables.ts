// The tables of the local database. An installed copy never alters a table that it has created.

type ColumnType = 'text' | 'number' | 'boolean' | 'json';

export interface Column {
  type: ColumnType;
  nullable: boolean;
  /** The table whose `id` this holds. When that row goes, a nullable column is cleared; otherwise its row goes too. */
  references?: string;
}

const text = { type: 'text', nullable: false } as const;
const number = { type: 'number', nullable: false } as const;
const boolean = { type: 'boolean', nullable: false } as const;
const json = { type: 'json', nullable: false } as const;
const idOf = (table: string) => ({ ...text, references: table });
const maybe = <Type extends ColumnType>(column: Column & { type: Type }) =>
  ({ ...column, nullable: true }) as const;

export const tables = {
  profiles: {
    id: text,
    onboarded_at: maybe(text),
    university_id: maybe(idOf('universities')),
    theme: text,
    tutorial_step: text,
  },
  universities: {
    id: text,
    code: text,
    name_en: text,
    name_ko: text,
  },
  terms: {
    id: text,
    university_id: idOf('universities'),
    year: number,
    semester: text,
    starts_on: maybe(text),
    ends_on: maybe(text),
    last_synced_at: maybe(text),
  },
  catalog_courses: {
    id: text,
    term_id: idOf('terms'),
    course_code: text,
    title_ko: maybe(text),
    title_en: maybe(text),
    department_ko: maybe(text),
    department_en: maybe(text),
    professor_ko: maybe(text),
    professor_en: maybe(text),
    credits: maybe(number),
  },
  course_sections: {
    id: text,
    catalog_course_id: idOf('catalog_courses'),
    section_no: text,
    capacity: maybe(number),
    professor_ko: maybe(text),
    professor_en: maybe(text),
  },
  section_meetings: {
    id: text,
    section_id: idOf('course_sections'),
    day_of_week: number,
    starts_at: text,
    ends_at: text,
    room: maybe(text),
    period_label: maybe(text),
  },
  timetables: {
    id: text,
    user_id: text,
    term_id: idOf('terms'),
    name: text,
    is_active: boolean,
  },
  courses: {
    id: text,
    user_id: text,
    term_id: idOf('terms'),
    timetable_id: maybe(idOf('timetables')),
    catalog_course_id: maybe(idOf('catalog_courses')),
    catalog_section_id: maybe(idOf('course_sections')),
    title: text,
    color: maybe(text),
    in_timetable: boolean,
    created_at: text,
  },
  course_meetings: {
    id: text,
    course_id: idOf('courses'),
    day_of_week: number,
    starts_at: text,
    ends_at: text,
    room: maybe(text),
    period_label: maybe(text),
    created_at: text,
  },
  documents: {
    id: text,
    user_id: text,
    title: text,
    storage_path: text,
    page_count: number,
    folder_id: maybe(idOf('folders')),
    course_id: maybe(idOf('courses')),
    course_context: maybe(text),
    created_at: text,
    updated_at: text,
  },
  folders: {
    id: text,
    user_id: text,
    name: text,
    parent_folder_id: maybe(idOf('folders')),
    course_id: maybe(idOf('courses')),
    created_at: text,
  },
  annotations: {
    document_id: idOf('documents'),
    page_no: number,
    strokes: json,
    texts: json,
    highlights: json,
    updated_at: text,
  },
  document_notes: {
    document_id: idOf('documents'),
    style: text,
    status: text,
    content: maybe(text),
    error: maybe(text),
    model: maybe(text),
    prompt_version: maybe(text),
    updated_at: text,
  },
  document_artifacts: {
    document_id: idOf('documents'),
    kind: text,
    status: text,
    content: maybe(text),
    error: maybe(text),
    model: maybe(text),
    prompt_version: maybe(text),
    updated_at: text,
  },
  generated_questions: {
    id: text,
    user_id: text,
    document_id: idOf('documents'),
    source_paper_id: maybe(idOf('past_papers')),
    stem: text,
    question_type: text,
    options: json,
    answer: text,
    topic: maybe(text),
    difficulty: maybe(text),
    rationale: maybe(text),
    created_at: text,
  },
  flashcards: {
    id: text,
    user_id: text,
    document_id: idOf('documents'),
    deck_id: text,
    deck_title: text,
    front: text,
    back: text,
    hint: maybe(text),
    topic: maybe(text),
    source_page: maybe(number),
    position: number,
    starred: boolean,
    box: number,
    due_at: text,
    reviews: number,
    lapses: number,
    created_at: text,
  },
  question_attempts: {
    id: text,
    user_id: text,
    document_id: idOf('documents'),
    question_id: maybe(idOf('generated_questions')),
    topic: maybe(text),
    difficulty: maybe(text),
    correct: boolean,
    mode: text,
    created_at: text,
  },
  chat_messages: {
    id: text,
    user_id: text,
    document_id: idOf('documents'),
    role: text,
    content: text,
    created_at: text,
  },
  past_papers: {
    id: text,
    user_id: text,
    document_id: maybe(idOf('documents')),
    title: maybe(text),
    storage_path: text,
    page_count: number,
    created_at: text,
  },
  llm_usage: {
    id: text,
    user_id: text,
    document_id: maybe(idOf('documents')),
    feature: text,
    variant: maybe(text),
    model: text,
    input_tokens: number,
    output_tokens: number,
    cost_usd: number,
    created_at: text,
  },
  mock_exams: {
    id: text,
    user_id: text,
    title: text,
    question_count: number,
    suggested_duration_minutes: number,
    difficulty: text,
    question_types: json,
    status: text,
    instructions: maybe(text),
    model: maybe(text),
    prompt_version: maybe(text),
    error: maybe(text),
    created_at: text,
  },
  mock_exam_sources: {
    id: text,
    mock_exam_id: idOf('mock_exams'),
    user_id: text,
    document_id: maybe(idOf('documents')),
    title: text,
    page_count: number,
    position: number,
  },
  mock_exam_papers: {
    id: text,
    mock_exam_id: idOf('mock_exams'),
    user_id: text,
    past_paper_id: maybe(idOf('past_papers')),
    title: text,
    page_count: number,
    position: number,
  },
  mock_exam_questions: {
    id: text,
    mock_exam_id: idOf('mock_exams'),
    user_id: text,
    source_id: maybe(idOf('mock_exam_sources')),
    source_page: maybe(number),
    position: number,
    question_type: text,
    stem: text,
    options: json,
    answer: text,
    rationale: maybe(text),
    topic: maybe(text),
    difficulty: maybe(text),
    points: number,
  },
  mock_exam_runs: {
    id: text,
    mock_exam_id: idOf('mock_exams'),
    user_id: text,
    timed: boolean,
    duration_minutes: maybe(number),
    expires_at: maybe(text),
    total_count: number,
    status: text,
    started_at: text,
    submitted_at: maybe(text),
    correct_count: maybe(number),
    gradable_count: maybe(number),
    created_at: text,
    updated_at: text,
  },
  mock_exam_answers: {
    id: text,
    run_id: idOf('mock_exam_runs'),
    question_id: idOf('mock_exam_questions'),
    user_id: text,
    response: text,
    correct: maybe(boolean),
    updated_at: text,
  },
} satisfies Record<string, Record<string, Column>>;

export type TableName = keyof typeof tables;

interface Values {
  text: string;
  number: number;
  boolean: boolean;
  json: unknown;
}

type ValueOf<Of> = Of extends Column
  ? Values[Of['type']] | (Of['nullable'] extends true ? null : never)
  : never;

/** A row as the database returns it, with booleans and JSON decoded. */
export type Row<Table extends TableName> = {
  [Name in keyof (typeof tables)[Table]]: ValueOf<(typeof tables)[Table][Name]>;
};
