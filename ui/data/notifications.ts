import type { NotificationOption } from '#contracts/settings';
import { mivex } from './bridge.ts';
import { Resource } from './resource.ts';

export const notificationStatus = new Resource(() => mivex().notifications.status());

export async function setNotification(option: NotificationOption, enabled: boolean): Promise<void> {
  notificationStatus.set(await mivex().notifications.set(option, enabled));
}

export async function openSystemSettings(): Promise<void> {
  notificationStatus.set(await mivex().notifications.openSystemSettings());
}
