import { studyFileNames } from '#contracts/office';
import * as m from '#messages';
import { ACTIVE_TUTORIAL_STEPS, type ActiveTutorialStep } from '#shared/tutorial';
import type { destinations, Place } from '../shell/index.ts';
import type { Edges } from './placement.ts';

export interface Stop {
  screen: Place['screen'];
  /** Where the student goes to do what it asks. */
  alsoOn?: Place['screen'];
  selector: string;
  /** What the target works on: it stays bright and usable too. */
  workArea?: string;
  title(): string;
  body(): string;
  /** The label of the card's button. A stop without one waits until the student has done what it asks. */
  action?(): string;
  /** Where the button leads. Otherwise it shows the step's next stop, and after the last the next step. */
  leadsTo?: keyof typeof destinations;
  /** Brings the next stop's target into view. */
  reveals?: 'desktop:reveal-pdf' | 'tutorial:show-study-pane' | 'tutorial:show-summary';
  spotlightPadding?: Edges;
  /** For a whole pane: the ring lies inside its edge. */
  flushSpotlight?: boolean;
  /** Where the card lies when there is no room beside the target; at the bottom right unless said. */
  inside?: 'below-header' | 'window-corner';
}

const marked = (name: string) => `[data-tutorial-target="${name}"]`;
const evenly = (pixels: number): Edges => ({ top: pixels, right: pixels, bottom: pixels, left: pixels });
const action = m.tutorial_next;
const inLibrary = { screen: 'library', alsoOn: 'course', selector: marked('library-overview') } as const;
const whereFilesAre = {
  ...inLibrary,
  selector: `${inLibrary.selector}, .desktop-page .course-page`,
} as const;
const inStudy = { screen: 'study', inside: 'below-header', action } as const;

/** The first round, through the sidebar's screens. Which stop is shown follows from where the student is. */
export const TUTORIAL_TOUR_STOPS: Stop[] = [
  {
    screen: 'home',
    selector: marked('desktop-home'),
    title: m.tutorial_desktop_home_title,
    body: m.tutorial_desktop_home_body,
    action: m.tutorial_desktop_open_calendar,
    leadsTo: 'calendar',
  },
  {
    screen: 'calendar',
    selector: '.desktop-page .course-page',
    title: m.tutorial_desktop_calendar_title,
    body: m.tutorial_desktop_calendar_body,
    action,
    leadsTo: 'timetable',
  },
  {
    screen: 'timetable',
    selector: '.desktop-page [data-feature-page]',
    title: m.timetable_title,
    body: m.tutorial_desktop_timetable_body,
    action,
    leadsTo: 'exams',
  },
  {
    screen: 'exams',
    selector: '[aria-labelledby="my-exams-title"]',
    title: m.my_exams_title,
    body: m.tutorial_desktop_exams_body,
    action,
    leadsTo: 'assistant',
  },
  {
    screen: 'assistant',
    selector: '.desktop-assistant[data-expanded="true"]',
    title: m.tutorial_desktop_assistant_title,
    body: m.tutorial_desktop_assistant_body,
    action,
    leadsTo: 'settings',
  },
  {
    screen: 'settings',
    selector: '.desktop-settings',
    title: m.settings_title,
    body: m.tutorial_desktop_settings_body,
    action: m.tutorial_desktop_open_library,
    leadsTo: 'library',
  },
];

/** The phases of each step, in order. */
const STEP_STOPS: Record<ActiveTutorialStep, Stop[]> = {
  library_intro: [
    {
      ...inLibrary,
      title: m.tutorial_library_title,
      body: m.tutorial_desktop_library_body,
      action,
      spotlightPadding: evenly(12),
    },
    {
      ...inLibrary,
      // The light moves on to the new folder while it asks for its name.
      selector: `${inLibrary.selector} form, ${inLibrary.selector}:not(:has(form)) ${marked('new-folder')}`,
      title: m.tutorial_folders_title,
      body: m.tutorial_folders_body,
      action,
    },
  ],
  upload_document: [
    {
      ...whereFilesAre,
      title: m.tutorial_desktop_choose_file_title,
      body: () => m.tutorial_desktop_choose_file_body({ kinds: studyFileNames() }),
    },
  ],
  open_document: [
    { ...whereFilesAre, title: m.tutorial_open_title, body: m.tutorial_desktop_open_file_body },
  ],
  generate_notes: [
    {
      ...inStudy,
      selector: marked('file-tabs'),
      title: m.tutorial_desktop_file_tabs_title,
      body: m.tutorial_desktop_file_tabs_body,
      reveals: 'desktop:reveal-pdf',
    },
    {
      ...inStudy,
      selector: marked('study-document-pane'),
      title: m.tutorial_pdf_title,
      body: m.tutorial_desktop_pdf_body,
      // The card asks the student to drag the divider, so the hole takes it in.
      spotlightPadding: { ...evenly(0), right: 6 },
      flushSpotlight: true,
    },
    {
      ...inStudy,
      selector: marked('pdf-dock'),
      workArea: marked('study-document-pane'),
      title: m.tutorial_dock_title,
      body: m.tutorial_dock_body,
      reveals: 'tutorial:show-study-pane',
    },
    {
      ...inStudy,
      selector: marked('study-panel'),
      title: m.tutorial_panel_title,
      body: m.tutorial_desktop_panel_body,
      reveals: 'tutorial:show-summary',
      spotlightPadding: evenly(0),
      flushSpotlight: true,
    },
    {
      ...inStudy,
      selector: '#study-tabpanel-summary',
      title: m.tutorial_desktop_summary_title,
      body: m.tutorial_desktop_summary_body,
      inside: 'window-corner',
    },
  ],
  study_tools: [
    {
      ...inStudy,
      selector: marked('study-tools'),
      title: m.tutorial_tools_title,
      body: m.tutorial_desktop_finish_body,
      action: m.tutorial_finish,
    },
  ],
};

export const ALL_STOPS = [
  ...TUTORIAL_TOUR_STOPS,
  ...ACTIVE_TUTORIAL_STEPS.flatMap((step) => STEP_STOPS[step]),
];

export const isLastPhase = (step: ActiveTutorialStep, phase: number) => phase >= STEP_STOPS[step].length - 1;

/** What the tour shows on this screen, if anything. */
export function resolveTutorialStop(step: ActiveTutorialStep, phase: number, screen: Place['screen']) {
  const candidates = [...(step === 'library_intro' ? TUTORIAL_TOUR_STOPS : []), STEP_STOPS[step][phase]];
  return candidates.find((stop) => stop?.screen === screen || stop?.alsoOn === screen);
}
