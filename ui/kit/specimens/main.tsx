// Every piece of the kit on one page: `npm run kit`. The build never reads this folder.
import '../../tokens.css';
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router';
import { createRoot } from 'react-dom/client';
import { Switch } from '../Field.tsx';
import { AppToaster } from '../toast.tsx';
import { Controls } from './Controls.tsx';
import { Conversation } from './Conversation.tsx';
import { Floating } from './Floating.tsx';
import { PageParts } from './PageParts.tsx';
import { States } from './States.tsx';
import styles from './specimens.module.css';

function Kit() {
  return (
    <main className={styles.specimens}>
      <Switch
        onChange={({ target }) => {
          document.documentElement.className = target.checked ? 'dark' : 'light';
        }}
      >
        Dark
      </Switch>
      <Controls />
      <Floating />
      <States />
      <PageParts />
      <Conversation />
      <AppToaster />
    </main>
  );
}

const router = createRouter({
  routeTree: createRootRoute({ component: Kit }),
  history: createMemoryHistory(),
});
createRoot(document.body.appendChild(document.createElement('div'))).render(
  <RouterProvider router={router} />,
);
