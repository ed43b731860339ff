import { FolderPlus, PanelLeft, Trash2, Upload } from 'lucide-react';
import { useState } from 'react';
import { Button, IconButton } from '../Button.tsx';
import { Chips, Choice, Feedback, Meter, Pager, Steps } from '../Choice.tsx';
import { Checkbox, Field, LabelledField, Range, SearchField, Select, Switch, TextArea } from '../Field.tsx';
import { SegmentedControl, Tabs } from '../Tabs.tsx';
import { Line, Specimen } from './Specimen.tsx';

const variants = ['default', 'outline', 'secondary', 'ghost', 'destructive', 'link'] as const;
const asOptions = (...names: string[]) => names.map((name) => ({ value: name, label: name }));

function Buttons() {
  return (
    <Specimen name="Buttons">
      {['enabled', 'disabled'].map((state) => (
        <Line key={state}>
          {variants.map((variant) => (
            <Button key={variant} variant={variant} disabled={state === 'disabled'}>
              {variant}
            </Button>
          ))}
        </Line>
      ))}
      <Line>
        <Button size="lg">Continue</Button>
        <Button>
          <Upload />
          Upload
        </Button>
        <Button disabled>Getting ready…</Button>
        <Button variant="outline" size="sm">
          Move
        </Button>
        <Button variant="ghost" size="xs">
          View all
        </Button>
        <Button variant="ghost" fold title="New folder">
          <FolderPlus />
          New folder
        </Button>
        <IconButton label="Toggle sidebar" tooltip="Toggle sidebar (⌃⌘S)">
          <PanelLeft />
        </IconButton>
        <IconButton label="Delete" size="icon-sm">
          <Trash2 />
        </IconButton>
        <kbd>⌘K</kbd>
      </Line>
    </Specimen>
  );
}

function Fields() {
  const [query, setQuery] = useState('Fourier');
  const [count, setCount] = useState('20');
  const [view, setView] = useState('Files');
  return (
    <Specimen name="Fields">
      <Field placeholder="Folder name" />
      <Field aria-label="Disabled" defaultValue="Week 7" disabled />
      <LabelledField label="Site" defaultValue="http://localhost" error="Enter a public https address." />
      <TextArea placeholder="Notes" />
      <Line>
        <SearchField label="Search files…" value={query} onValueChange={setQuery} />
        <Select aria-label="Appearance">
          <option>System</option>
          <option>Light</option>
        </Select>
      </Line>
      <Line>
        <SegmentedControl
          label="Cards"
          options={asOptions('10', '20', '30')}
          value={count}
          onChange={setCount}
        />
        <Tabs label="Views" options={asOptions('Overview', 'Files')} value={view} onChange={setView} />
      </Line>
      <div>
        <Checkbox defaultChecked hint="24 hours and 1 hour before a deadline.">
          Reminders
        </Checkbox>
        <Checkbox disabled>New announcements</Checkbox>
        <Switch defaultChecked>Shuffle</Switch>
      </div>
      <Range aria-label="Thickness" />
    </Specimen>
  );
}

export function Controls() {
  return (
    <>
      <Buttons />
      <Fields />
      <Specimen name="Answers">
        <Steps label="Questions" steps={['correct', 'incorrect', 'done', 'open', 'open']} current={3} />
        <div>
          <Choice mark="A" chosen>
            Chosen
          </Choice>
          <Choice mark="B" chosen={false} verdict="reveal">
            Correct
          </Choice>
          <Choice mark="C" chosen verdict="incorrect">
            Incorrect
          </Choice>
          <Choice mark="D" chosen={false}>
            Open
          </Choice>
        </div>
        <Feedback verdict="correct" title="Correct" detail="Scaling · medium">
          A short pulse has a wide spectrum.
        </Feedback>
        <Feedback verdict="incorrect" title="Incorrect">
          The first zero moves outwards.
        </Feedback>
        <Chips>
          <Button variant="outline" size="sm" aria-pressed>
            True or false
          </Button>
          <Button variant="outline" size="sm" aria-pressed={false}>
            Fill in the blank
          </Button>
        </Chips>
        <Meter label="Mastery" percent={60} />
        <Pager>
          <Button variant="ghost" size="sm" disabled>
            Previous
          </Button>
          1 / 20
          <Button variant="ghost" size="sm">
            Next
          </Button>
        </Pager>
      </Specimen>
    </>
  );
}
