import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SegmentedControl } from './Tabs.tsx';

const options = [10, 15, 25, 40].map((value) => ({
  value,
  label: `${value}`,
  disabled: value === 10 || value === 25,
}));

function DeckSize({ first, disabled }: { first: number; disabled?: boolean }) {
  const [value, setValue] = useState(first);
  return (
    <>
      <input aria-label="Name" />
      <SegmentedControl label="Deck size" {...{ options, value, disabled }} onChange={setValue} />
      <button type="button">Create</button>
    </>
  );
}

test.each([
  { first: 40, keys: '', focused: '40', chosen: '40' },
  { first: 25, keys: '', focused: '15', chosen: '25' },
  { first: 99, keys: '', focused: '15', chosen: undefined },
  { first: 15, keys: '{Tab}', focused: 'Create', chosen: '15' },
  { first: 15, keys: '{ArrowRight}', focused: '40', chosen: '40' },
  { first: 40, keys: '{ArrowRight}', focused: '15', chosen: '15' },
  { first: 15, keys: '{ArrowLeft}', focused: '40', chosen: '40' },
  { first: 99, keys: '{Home}', focused: '15', chosen: '15' },
  { first: 15, disabled: true, keys: '{End}', focused: 'Create', chosen: '15' },
])(
  'segments at $first, Tab and $keys: focus on $focused, $chosen chosen',
  async ({ keys, focused, chosen, ...props }) => {
    const { container } = await render(<DeckSize {...props} />);
    await page.getByLabelText('Name').click();
    await userEvent.keyboard(`{Tab}${keys}`);
    expect(document.activeElement?.textContent).toBe(focused);
    expect(container.querySelector('[aria-pressed="true"]')?.textContent).toBe(chosen);
  },
);
