import { createLink } from '@tanstack/react-router';
import type { ComponentProps, KeyboardEvent } from 'react';

/** Without an `href` of its own, which the browser would show in the window's corner, right over "Settings". */
export function Anchor({ href, onKeyDown, ...props }: ComponentProps<'a'>) {
  function followOnEnter(event: KeyboardEvent<HTMLAnchorElement>) {
    onKeyDown?.(event);
    if (event.key !== 'Enter' || event.defaultPrevented) return;
    event.preventDefault();
    event.currentTarget.click();
  }
  return <a {...props} data-href={href} role="link" tabIndex={0} onKeyDown={followOnEnter} />;
}

/** Leads to another screen. */
export const Link = createLink(Anchor);
