import { findById } from '../../base/index-of-id.ts'
import { mergeUnlessClashing } from '../../base/merge-changes.ts'
import { refuse } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Faction } from '../../records/factions/faction.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import { isPlayerCharacter } from '../../rules/party/character-placement.ts'
import type { CommandContext } from '../command-context.ts'
import type { Terms } from '../terms.ts'

export const onlyDm = 'Only the DM can change factions.'

export const changedElsewhere = 'This faction changed on another device. Refresh before saving; nothing was saved.'

/** A faction as it is stored, and its record to be written to. */
export function factionOf({ before, draft }: CommandContext, factionId: string) {
  const stored = findById(before.journal.factions ?? [], factionId)
  const faction = draft.journal.factions?.find(({ id }) => id === factionId)
  return stored && faction ? { stored, faction } : undefined
}

export interface SeenFaction {
  factionId: string
  revision: number | null
  seenRecord?: Faction | undefined
}

/**
 * A faction is changed on what somebody saw of it: `part` is what the change decides on. A device that made several changes
 * without a connection counts its own revisions, so these alone don't tell.
 */
export const decidedOn = <Command extends SeenFaction>(part: (faction: Faction, command: Command) => unknown) => ({
  shown({ journal: { factions = [] } }: CampaignTable, { factionId, revision }: Command) {
    const faction = findById(factions, factionId)
    return faction?.revision === revision ? faction : undefined
  },
  terms({ journal: { factions = [] } }: CampaignTable, command: Command): Terms {
    const [faction, seen] = [findById(factions, command.factionId), command.seenRecord]
    return {
      [changedElsewhere]: seen
        ? [faction && part(faction, command), part(seen, command)]
        : [faction?.revision, command.revision],
    }
  },
})

/** What the DM saves, with whatever else was changed in it since it was `seen`. */
export function withEdited<T extends object>(seen: T | undefined, edited: T, now: T | undefined): T {
  return seen && now ? (mergeUnlessClashing(seen, edited, now) ?? refuse(changedElsewhere)) : edited
}

export function expectFaction(context: CommandContext, factionId: string) {
  return factionOf(context, factionId) ?? refuse('This faction no longer exists. Refresh.')
}

/** The purse of somebody who can have a standing, or a refusal in the caller's words. */
export function playerCharacter({ before }: CommandContext, purseId: string, sentence: string): Purse {
  const purse = findById(before.purses, purseId)
  return purse && isPlayerCharacter(before, purse) ? purse : refuse(sentence)
}

/** Keeps what a character has with a faction; who has nothing needs no entry. */
export function setStanding(faction: Faction, purseId: string, renown: number, favor: number): void {
  if (renown === 0 && favor === 0) delete faction.standing[purseId]
  else faction.standing[purseId] = [renown, favor]
}

/** What happened between a character and a faction: players learn of it once they know the faction. */
export function tellOfFaction(
  context: CommandContext,
  { id, hidden }: Faction,
  event: Pick<ActivityEvent, 'summary' | 'purseId'> & Partial<ActivityEvent>,
): void {
  context.writeEvent({ ...event, factionId: id, ...(hidden ? { dmOnly: true } : { forParty: true }) })
}
