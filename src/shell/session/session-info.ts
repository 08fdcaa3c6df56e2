import type { Journal } from '#model/records/journal/journal.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { campaignNow } from '#storage/state/room-link.ts'

interface SessionInfo {
  /** The play session that goes on. */
  running: PlaySession | undefined
  /** Of the one that goes on, else of the next one. */
  number: number
  day: number
}

/** The number in a name such as "Session 12: the toll road"; 0 for a name without one. */
function writtenNumber(session: PlaySession | undefined): number {
  return Number(/^session\s*(\d{1,5})\b/i.exec(session?.name ?? '')?.[1] ?? 0)
}

/** Where the campaign stands. */
export function sessionInfo({ sessions, finance }: Pick<Journal, 'sessions' | 'finance'>): SessionInfo {
  const index = sessions.findIndex((session) => session.endedAt === undefined)
  const running = sessions[index]
  const last = writtenNumber(sessions.at(-1))
  const number = running ? writtenNumber(running) || index + 1 : (last || sessions.length) + 1
  return { running, number, day: finance?.day ?? 0 }
}

/** Longer than an evening lasts: many a laptop is closed without ending it, and the next one would join its recap. */
const evening = 12 * 3_600_000

export const isFromEarlier = ({ startedAt }: PlaySession): boolean => campaignNow() - startedAt > evening

/** "Session · The toll road", and "Session 4: the toll road" as it is. */
export function sessionTitle({ name }: PlaySession): string {
  return /^session\b/i.test(name) ? name : `Session · ${name}`
}

export function sessionLabel({ running, number, day }: SessionInfo): string {
  return `${running ? `Session ${number}` : 'No session'} · day ${day}`
}
