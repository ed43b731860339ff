export { loadAssistant } from './Assistant.tsx';
export { DesktopShell } from './DesktopShell.tsx';
export { useLeaveGuard } from './leave-guard.ts';
export { NotFound, RouteError } from './RouteStates.tsx';
