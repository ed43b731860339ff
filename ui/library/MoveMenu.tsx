import { useNavigate } from '@tanstack/react-router';
import { FolderInput } from 'lucide-react';
import * as m from '#messages';
import type { LibraryLocation } from '../data/folders.ts';
import { Button } from '../kit/Button.tsx';
import { DropdownMenu, DropdownMenuItem, DropdownMenuLabel, DropdownMenuSeparator } from '../kit/Menu.tsx';
import { changeDocumentCourse, moveDocumentsTo } from './edits.ts';
import { folderLocation, folderPathLabel } from './folder-tree.ts';
import { collectionKey, type Selection } from './selection.ts';
import { courseRoot, isAt, LIBRARY_ROOT, type LibraryView, linkTo } from './view.ts';

interface Destination {
  label: string;
  location: LibraryLocation;
}

/** The root and the folders of the current course, and the other courses: where some document isn't yet. */
function destinationsOf({ library, location, allowedCourses }: LibraryView, documents: LibraryLocation[]) {
  const { courseId } = location;
  const places: Destination[] = [
    {
      label: courseId ? m.library_move_to_course_root() : m.library_move_to_root(),
      location: courseRoot(courseId),
    },
    ...library.folders
      .filter((folder) => folder.courseId === courseId)
      .map((folder) => ({
        label: folderPathLabel(folder, library.folders),
        location: folderLocation(folder),
      })),
  ];
  const courses: Destination[] = [
    { label: m.library_remove_from_course(), location: LIBRARY_ROOT },
    ...allowedCourses.map(({ id, title }) => ({ label: title, location: courseRoot(id) })),
  ];
  return {
    places: places.filter(({ location }) => documents.some((doc) => !isAt(doc, location))),
    courses: courses.filter(({ location }) => documents.some((doc) => doc.courseId !== location.courseId)),
  };
}

function Section(props: {
  label: string;
  destinations: Destination[];
  onChoose: (to: LibraryLocation) => void;
}) {
  return (
    props.destinations.length > 0 && (
      <>
        <DropdownMenuLabel>{props.label}</DropdownMenuLabel>
        {props.destinations.map(({ label, location }) => (
          <DropdownMenuItem key={collectionKey(location)} onSelect={() => props.onChoose(location)}>
            {label}
          </DropdownMenuItem>
        ))}
      </>
    )
  );
}

/** The student follows a single document to its new place. */
export function MoveMenu({ view, selection }: { view: LibraryView; selection: Selection }) {
  const navigate = useNavigate();
  const { documents } = selection;
  const only = documents.length === 1 ? documents[0] : undefined;
  const { places, courses } = destinationsOf(view, documents);

  async function moveSelectedTo(location: LibraryLocation) {
    selection.clear();
    const hasMoved = await moveDocumentsTo(documents, location, m.library_err_move_selected());
    if (hasMoved && only) navigate(linkTo(location, view));
  }

  async function changeSelectedCourse(location: LibraryLocation) {
    if (!only) return moveSelectedTo(location);
    selection.clear();
    if (await changeDocumentCourse(only, location.courseId, view.library.terms))
      navigate(linkTo(location, view));
  }

  const trigger = (
    <Button variant="ghost" fold title={m.library_bulk_move()}>
      <FolderInput />
      {m.library_bulk_move()}
    </Button>
  );
  return (
    <DropdownMenu trigger={trigger} disabled={!places.length && !courses.length} side="top" sideOffset={12}>
      <div data-library-selection-menu>
        <Section label={m.library_folders()} destinations={places} onChoose={moveSelectedTo} />
        {places.length > 0 && courses.length > 0 && <DropdownMenuSeparator />}
        <Section label={m.library_courses()} destinations={courses} onChoose={changeSelectedCourse} />
      </div>
    </DropdownMenu>
  );
}
