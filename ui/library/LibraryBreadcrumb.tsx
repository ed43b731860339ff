import * as m from '#messages';
import * as common from '#messages/common';
import type { LibraryLocation } from '../data/folders.ts';
import { useDropTarget } from '../kit/drop-target.ts';
import { Link } from '../kit/Link.tsx';
import { CrumbSeparator } from '../kit/Page.tsx';
import { folderAncestors, folderLocation } from './folder-tree.ts';
import styles from './headers.module.css';
import { collectionKey } from './selection.ts';
import { courseRoot, LIBRARY_ROOT, type LibraryView, linkTo } from './view.ts';

interface BreadcrumbProps {
  view: LibraryView;
  onDropDocument: (id: string, location: LibraryLocation) => void;
  onDropFiles: (files: FileList, location: LibraryLocation) => void;
}

/** The places above the open folder. A course has the way home alone. */
function placesAbove({ folder, course, library }: LibraryView) {
  if (!folder) return [];
  const parents = folderAncestors(folder, library.folders).slice(0, -1);
  return [
    { label: m.library_title(), location: LIBRARY_ROOT },
    ...(folder.courseId
      ? [{ label: course?.title ?? m.library_courses(), location: courseRoot(folder.courseId) }]
      : []),
    ...parents.map((parent) => ({ label: parent.name, location: folderLocation(parent) })),
  ];
}

function Crumb({
  view,
  onDropDocument,
  onDropFiles,
  label,
  location,
}: BreadcrumbProps & ReturnType<typeof placesAbove>[number]) {
  const target = useDropTarget({
    onDropDocument: (id) => onDropDocument(id, location),
    onDropFiles: (files) => onDropFiles(files, location),
  });
  return (
    <>
      <CrumbSeparator />
      <Link {...linkTo(location, view)} activeOptions={{ exact: true }} title={label} {...target}>
        {label}
      </Link>
    </>
  );
}

export function LibraryBreadcrumb(props: BreadcrumbProps) {
  return (
    <nav data-page-ancestors aria-label={m.library_location_breadcrumb()} className={styles.crumbs}>
      <Link to="/courses">{common.home()}</Link>
      {placesAbove(props.view).map((place) => (
        <Crumb key={collectionKey(place.location)} {...props} {...place} />
      ))}
    </nav>
  );
}
