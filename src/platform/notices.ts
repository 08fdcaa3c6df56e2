import { toast } from './toasts.ts'
import { anybodysKey, keepValue, readValue } from './device-values.ts'

const key = anybodysKey('velto.notices.v1')
const icon = '/favicon.svg'

/** Whether this device tells of news from others. */
export function noticesEnabled(): boolean {
  return typeof Notification !== 'undefined' && Notification.permission === 'granted' && readValue(key) === 'on'
}

/** Turns notices on or off, asking the user for leave where that is needed; says whether they are on now. */
export async function setNoticesEnabled(on: boolean): Promise<boolean> {
  if (!on) {
    keepValue(key, 'off')
    return false
  }
  if (typeof Notification === 'undefined') return false
  const leave = Notification.permission === 'granted' ? 'granted' : await Notification.requestPermission()
  keepValue(key, leave === 'granted' ? 'on' : 'off')
  if (leave !== 'granted') return false
  // Phones show notices only through the worker; where it can't be had, the page tries by itself.
  await registerWorker().catch(() => undefined)
  return noticesEnabled()
}

/**
 * Tells of something new: on the page while it is looked at, else through the system. What somebody must know stays on the
 * page until it is closed, whatever else tells it.
 */
export function showNotice(title: string, body: string, tag: string, isNeeded = false): void {
  const isOn = noticesEnabled()
  if (isOn && document.visibilityState !== 'visible')
    void showSystemNotice(title, { body, tag, icon, data: { url: placeOf(tag) } })
  else if (isOn && !isNeeded) toast(title, { description: body })
  if (isNeeded) toast(title, { description: body, duration: Infinity })
}

/** Where somebody goes on who presses a notice: messages are read in the chat, all else is told by the room. */
const placeOf = (tag: string) => (tag.startsWith('note-') ? '/share?chat=1' : '/share')

async function showSystemNotice(title: string, options: NotificationOptions): Promise<void> {
  try {
    const worker = await registerWorker()
    await worker.showNotification(title, options)
  } catch {
    showPageNotice(title, options)
  }
}

function showPageNotice(title: string, options: NotificationOptions): void {
  try {
    new Notification(title, options)
  } catch {
    // A browser that refuses both leaves the message to be found in the conversation.
  }
}

/** They lie on the device’s own screen, with what the party wrote, until somebody presses them: also after signing out. */
export async function closeNotices(): Promise<void> {
  if (document.visibilityState !== 'visible' || !noticesEnabled()) return
  const worker = await navigator.serviceWorker?.getRegistration()
  for (const notice of (await worker?.getNotifications()) ?? []) notice.close()
}

async function registerWorker(): Promise<ServiceWorkerRegistration> {
  return navigator.serviceWorker.register('/notify-sw.js')
}
