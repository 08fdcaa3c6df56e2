/*
 * Two commands, both limited by `onlyDm`, change how a faction stands to player characters: one
 * moves renown and turns a rise into Favor, the other moves Favor alone. Both first go through
 * `judged`, which finds the faction and checks the whole list, then take the characters one by
 * one, storing with `setStanding` and telling of it with `tellOfStanding`. `changeRenown` stands
 * apart from its command so that another command can run the same steps in its own context.
 */
import { clamp } from '../../base/clamp.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { type Faction, factionId, maxRenown, maxRenownChange, minRenown } from '../../records/factions/faction.ts'
import { mostFavor } from '../../records/factions/favor-market.ts'
import { allDistinct, id, trimmed } from '../../records/fields.ts'
import { factionStanding, factionTierFor, renownText, signedChangeText } from '../../rules/factions/party-standing.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { writeNews } from '../write-news.ts'
import { expectFaction, onlyDm, playerCharacter, setStanding, tellOfFaction } from './draft-faction.ts'

const reason = trimmed(1, 200)

/** By how much each character's standing changes. */
function changes(most: number) {
  const delta = z.int().min(-most).max(most)
  // `Boolean` turns away just 0, so each entry is a real change. Whether a character is listed
  // twice is checked in `judged`, not here.
  return z
    .array(z.strictObject({ characterId: id, delta: delta.refine(Boolean, 'Choose a change other than 0.') }))
    .min(1)
    .max(50)
}

const renownFields = { factionId, characters: changes(maxRenownChange), reason }

type RenownChange = z.infer<z.ZodObject<typeof renownFields>>

/** When one of these characters was last judged for the same reason. */
function lastJudgement(
  { journal }: CampaignTable,
  { id: commandId, factionId: key, characters, reason: why }: RenownChange & { id: string },
) {
  // The ending compared here is the one that both commands give their texts, and nothing before it
  // counts. A Favor grant therefore also finds an earlier renown change with the same reason.
  return journal.events.findLast(
    (event) =>
      event.factionId === key &&
      characters.some(({ characterId }) => characterId === event.purseId) &&
      event.summary.endsWith(` · ${why}`) &&
      !event.id.startsWith(commandId),
  )
}

/** What characters are known for with a faction; whoever rises earns its favor. */
export const factionRenown = defineCommand({
  kind: 'faction-renown',
  onlyDm,
  schema: z.strictObject(renownFields),
  alike: lastJudgement,
  describe: ({ characters, factionId: key }) =>
    `Renown change for ${countOf(characters.length, 'character')} · faction ${key}`,
  run: changeRenown,
})

/** The same as part of another command, such as a quest's reward. */
export function changeRenown(
  context: CommandContext,
  { factionId: factionKey, characters, reason: why }: RenownChange,
) {
  const { faction, stored, purses } = judged(context, factionKey, characters)
  for (const [place, { characterId, delta }] of characters.entries()) {
    // Not as stored: one command may bring a character several rewards of the same faction.
    const { renown, favor } = factionStanding(faction, characterId)
    // The sum is held within the bounds, not refused, so the step taken can be smaller than
    // `delta`. With 3 left to the top, a delta of 5 raises renown by 3, and Favor and the told
    // change count from that 3.
    const next = clamp(renown + delta, minRenown, maxRenown)
    // A fall counts as 0 here, so losing renown takes no Favor back. Rounding is downward: at a
    // rate of 50, a rise of 3 earns 1 Favor and a rise of 1 earns none.
    const earned = Math.floor((Math.max(0, next - renown) * stored.favorRatePercent) / 100)
    setStanding(faction, characterId, next, Math.min(mostFavor, favor + earned))
    const now = `now ${renownText(next)}, ${factionTierFor(stored.tiers, next).name}`
    const change = `renown with ${stored.name} ${signedChangeText(next - renown)} (${now})`
    const gained = earned > 0 ? ` · +${earned} Favor` : ''
    // The reason has to close the text, since `lastJudgement` finds a judgement by that ending.
    tellOfStanding(context, faction, purses[place], `${change}${gained} · ${why}`)
  }
}

/** Favor that the DM gives or takes, whatever the renown. */
export const factionFavorGrant = defineCommand({
  kind: 'faction-favor-grant',
  onlyDm,
  schema: z.strictObject({ factionId, characters: changes(mostFavor), reason }),
  alike: lastJudgement,
  describe: ({ characters, factionId: key }) =>
    `Favor change for ${countOf(characters.length, 'character')} · faction ${key}`,
  run(context, { factionId: factionKey, characters, reason: why }) {
    const { faction, stored, purses } = judged(context, factionKey, characters)
    for (const [place, { characterId, delta }] of characters.entries()) {
      // `judged` refuses repeats, so no earlier turn of this loop can have changed the standing
      // read here.
      const { renown, favor } = factionStanding(stored, characterId)
      const name = purses[place]?.name
      // Favor isn't clamped as renown is: with 40 Favor, a change of -40 leaves 0 and passes,
      // while -41 is refused.
      must(favor + delta >= 0, `${name} has only ${favor} Favor with ${stored.name}.`)
      must(favor + delta <= mostFavor, 'Favor stays at most 1,000,000.')
      setStanding(faction, characterId, renown, favor + delta)
      const change = `Favor with ${stored.name} ${signedChangeText(delta)} (now ${favor + delta})`
      tellOfStanding(context, faction, purses[place], `${change} · ${why}`)
    }
  },
})

/** Where a game is about favors, they are its pay: players hear of it as they do of coins. */
function tellOfStanding(context: CommandContext, faction: Faction, purse: Purse | undefined, change: string) {
  if (!purse) return
  const { id: purseId, name } = purse
  tellOfFaction(context, faction, { summary: `${name}: ${change}`, purseId })
  // The event above is told either way; news goes out only for a faction that isn't hidden.
  if (!faction.hidden)
    writeNews(context, purseId, { factionId: faction.id, text: `${name}’s standing changed`, lines: [change] })
}

/** The faction and the characters that it judges anew. */
function judged(context: CommandContext, factionKey: string, characters: RenownChange['characters']) {
  const { faction, stored } = expectFaction(context, factionKey)
  must(!stored.deleted, 'Restore this faction before changing renown or Favor.')
  must(allDistinct(characters.map(({ characterId }) => characterId)), 'Each character can be listed once.')
  // Keeps the order of `characters`, because both callers pair the two lists by `place`.
  const purses = characters.map(({ characterId }): Purse =>
    playerCharacter(context, characterId, 'Choose player characters for renown and Favor.'),
  )
  return { faction, stored, purses }
}
