import type { NotificationOption } from '#contracts/settings';
import { mivex } from './bridge.ts';
import { Resource } from './resource.ts';

export const notificationStatus = new Resource(() => mivex().notifications.status());

/** Returns whether a test notice was sent. */
export async function setNotification(option: NotificationOption, enabled: boolean): Promise<boolean> {
  const status = await mivex().notifications.set(option, enabled);
  notificationStatus.set(status);
  return status.tested ?? false;
}

export async function openSystemSettings(): Promise<void> {
  notificationStatus.set(await mivex().notifications.openSystemSettings());
}
