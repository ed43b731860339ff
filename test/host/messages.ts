import type { Appearance, UpdateInfo } from '#contracts/settings';
import type { MacState } from './mac.ts';

/** How a story wants its host started. */
export interface HostSettings {
  /** One who starts Mivex for the first time, or one in mid-semester. */
  student?: 'new' | 'semester';
  appearance?: Appearance;
  lockedKeychain?: boolean;
  /** The university's dates for the term are in the library, where no student can put them. */
  termDates?: boolean;
  /** ChatGPT has read the dates in announcements and syllabi, with a consent that the student has withdrawn since. */
  datesRead?: boolean;
  /** The machine has Apple Calendar. */
  appleCalendar?: boolean;
  /** What the update feed offers. */
  update?: UpdateInfo;
}

export interface HostStart extends HostSettings {
  userData: string;
  networkPort: number;
}

/** `opened` is an address or file that went to another program. */
export type FromHost =
  { address: string } | { opened: string } | { mac: MacState } | { done: Lid } | { longestBlockMs: number };

export type Lid = 'sleep' | 'wake';

/** `quit` asks as the window's close button does; `end` doesn't wait for the page; `measure` asks for the longest block. */
export type ToHost = 'quit' | 'end' | 'measure' | Lid;
