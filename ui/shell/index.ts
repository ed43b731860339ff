export { loadAssistant } from './Assistant.tsx';
export { DesktopShell } from './DesktopShell.tsx';
export { warnOfSilentHost } from './host-silence.ts';
export { useLeaveGuard } from './leave-guard.ts';
export { destinations, type Place, usePlace } from './place.ts';
export { NotFound, RouteError } from './RouteStates.tsx';
