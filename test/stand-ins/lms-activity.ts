const MINUTE = 60_000;

/** What the site books on a student by itself, and their teachers see. `clock` is the site's own. */
export function openActivity(clock: () => number) {
  /** When each course last booked the student's presence. */
  const seen = new Map<number, number>();
  const activity = {
    /** Each page and file that the site has marked as viewed. Where a module asks for that, it is ticked off. */
    views: [] as string[],
    /** The lists that the student's access report names. */
    listViews: [] as string[],
    /** "Total Activity" of all courses together. */
    activeMinutes: 0,
    /** Any request below a course is presence there. A pause of up to ten minutes counts as time spent. */
    enter(courseId: number): void {
      const pause = clock() - (seen.get(courseId) ?? -Infinity);
      if (pause < 2 * MINUTE) return;
      if (pause <= 10 * MINUTE) activity.activeMinutes += pause / MINUTE;
      seen.set(courseId, clock());
    },
    /** Only the first page of a list is a view. */
    viewList({ searchParams }: URL, courseId: number, list: string): void {
      if (Number(searchParams.get('page') ?? 1) === 1) activity.listViews.push(`${courseId} ${list}`);
    },
  };
  return activity;
}
