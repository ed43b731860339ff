import { Eraser, PenLine, Undo2 } from 'lucide-react';
import { useState } from 'react';
import { COURSE_COLORS } from '#shared/colors';
import { AccountMenu } from '../AccountMenu.tsx';
import { Button, IconButton } from '../Button.tsx';
import { CourseSwatches } from '../CourseMark.tsx';
import { ConfirmDialog, DialogHeaderBar, ModalDialogFrame } from '../Dialog.tsx';
import { Field } from '../Field.tsx';
import { FloatingBar } from '../FloatingBar.tsx';
import { LanguageMenu } from '../LanguageMenu.tsx';
import {
  ContextMenu,
  DropdownMenu,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
} from '../Menu.tsx';
import { Popover } from '../Popover.tsx';
import { Sheet } from '../Sheet.tsx';
import { ShowOriginalInFinderItem } from '../ShowOriginalInFinderItem.tsx';
import { toast } from '../toast.tsx';
import { Line, Specimen } from './Specimen.tsx';

const say = (words: string) => () => toast.info(words);

const rows = (
  <>
    <DropdownMenuItem onSelect={say('Opened')}>Open file</DropdownMenuItem>
    <ShowOriginalInFinderItem reveal={() => Promise.reject(new Error('The original is gone.'))} />
    <DropdownMenuItem onSelect={say('Moved')} disabled>
      Move to Signals and Systems
    </DropdownMenuItem>
    <DropdownMenuSeparator />
    <DropdownMenuLabel>Order</DropdownMenuLabel>
    <DropdownMenuItem onSelect={say('By date')} checked>
      Date
    </DropdownMenuItem>
    <DropdownMenuItem onSelect={say('By name')} checked={false}>
      Name
    </DropdownMenuItem>
    <DropdownMenuSeparator />
    <DropdownMenuItem onSelect={say('Deleted')} variant="destructive">
      Delete
    </DropdownMenuItem>
  </>
);

function Dialogs() {
  const [shown, setShown] = useState<'rename' | 'delete' | 'sheet'>();
  const close = () => setShown(undefined);
  return (
    <Line>
      <Button variant="outline" onClick={() => setShown('rename')}>
        Dialog
      </Button>
      <Button variant="outline" onClick={() => setShown('delete')}>
        Confirm
      </Button>
      <Button variant="outline" onClick={() => setShown('sheet')}>
        Sheet
      </Button>
      <Sheet
        open={shown === 'sheet'}
        onOpenChange={close}
        title="Summary settings"
        description="How your notes are written."
        closeLabel="Close"
      >
        <Field aria-label="Focus" placeholder="What to focus on" />
      </Sheet>
      <ModalDialogFrame open={shown === 'rename'} onOpenChange={close}>
        <DialogHeaderBar>Rename</DialogHeaderBar>
        <Field aria-label="Name" defaultValue="Week 7" />
      </ModalDialogFrame>
      <ConfirmDialog
        open={shown === 'delete'}
        onOpenChange={close}
        title="Delete 2 selected documents?"
        description="This permanently removes their PDFs and notes."
        confirmLabel="Delete"
        destructive
        onConfirm={close}
      />
    </Line>
  );
}

export function Floating() {
  const [color, setColor] = useState<string>(COURSE_COLORS[4]);
  return (
    <Specimen name="What floats">
      <Line>
        <DropdownMenu trigger={<Button variant="outline">Menu</Button>}>{rows}</DropdownMenu>
        <ContextMenu trigger={<Button variant="ghost">Right-click</Button>}>{rows}</ContextMenu>
        <Popover label="Class color" trigger={<Button variant="outline">Colour</Button>}>
          <CourseSwatches label="Class color" value={color} onChange={setColor} />
        </Popover>
        <LanguageMenu />
        <AccountMenu name="Kim Minseo" email={null} />
      </Line>
      <Dialogs />
      <Line>
        {(['success', 'info', 'warning', 'error'] as const).map((kind) => (
          <Button key={kind} variant="outline" onClick={() => toast[kind](`A toast for ${kind}`)}>
            {kind}
          </Button>
        ))}
        <Button
          variant="outline"
          onClick={() =>
            toast.success('Card deleted.', { action: { label: 'Undo', onClick: say('Card restored.') } })
          }
        >
          with an action
        </Button>
      </Line>
      <FloatingBar aria-label="Tools">
        <IconButton size="icon-lg" label="Pen" aria-pressed>
          <PenLine />
        </IconButton>
        <IconButton size="icon-lg" label="Eraser" aria-pressed={false}>
          <Eraser />
        </IconButton>
        <hr />
        <IconButton size="icon-lg" label="Undo" disabled>
          <Undo2 />
        </IconButton>
      </FloatingBar>
    </Specimen>
  );
}
