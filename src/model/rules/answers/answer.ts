import type { CampaignTable } from '../../records/campaign-table.ts'
import type { DmReason } from '../../records/party/dm-reason.ts'

/** What came of one thing that a player asked for. */
export interface Told {
  /** The same for as long as the answer is. */
  id: string
  status: string
  text: string
  /** What else there is to it. */
  lines?: readonly string[]
  /** Where the player finds it. */
  href: string
  /** It is told at Home for as long as it is so, and not only once. */
  stays?: true
  /** Another answer tells the same: this one only counts as told, for when that one makes room for newer ones. */
  toldByOther?: true
  /** The character who asked. */
  purseId?: string
  /** Who of the world's people answered: whoever talks with them hears it there. */
  npcId?: string
}

const calledOff: ReadonlySet<string> = new Set(['cancelled', 'dm-overridden'])

/**
 * Whether something is told that a player last knew at another status. What was granted may be called off, and back again;
 * and of news that goes on, the status is how much there is.
 */
export function isToldAfter(known: string, status: string): boolean {
  return (
    Number(status) > Number(known) ||
    (known !== status && (known === 'pending' || known === 'proposed' || calledOff.has(status) || calledOff.has(known)))
  )
}

/** The campaign, and whose requests are looked for. */
interface AskerSource {
  table: CampaignTable
  isOwn: (purseId: string) => boolean
  /** The same for whom of the world’s people the DM lent to them, too. */
  speaksFor: (purseId: string) => boolean
}

/** Finds the answers to one kind of request. What players took back themselves is none. */
export type Teller = (source: AskerSource) => Told[]

const phrases: Partial<Record<string, (thing: string) => string>> = {
  approved: (thing) => `The DM approved your ${thing}`,
  planned: (thing) => `The DM approved your ${thing}`,
  active: (thing) => `The DM approved your ${thing}`,
  denied: (thing) => `The DM declined your ${thing}`,
  cancelled: (thing) => `Your ${thing} was cancelled`,
}

/** "The DM declined your move: the bridge is up". */
export function decisionText(thing: string, status: string, ...about: (string | undefined)[]): string {
  const text = phrases[status]?.(thing) ?? `Your ${thing} was updated`
  const more = about.filter(Boolean).join(' · ')
  return more ? `${text}: ${more}` : text
}

export const toldReason = (reason: DmReason | undefined) => (reason?.showToPlayer ? reason.text : undefined)
