import { must, refuse } from '../base/refusal.ts'
import { writeXpAward } from '../commands/characters/write-xp-award.ts'
import type { CommandContext } from '../commands/command-context.ts'
import { defineCommand } from '../commands/define-command.ts'
import { handOutLoot } from '../commands/encounters/hand-out-loot.ts'
import { z } from '../base/schema.ts'
import { originalName } from '../base/tell-apart.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { EncounterXpRequest } from '../records/encounters/encounter-xp-request.ts'
import type { DeviceEncounter, EncounterAward, XpAwardReceipt } from '../records/encounters/kept-encounter.ts'
import { assertChangeable } from '../rules/encounters/change-encounter.ts'
import { encounterReason, planEncounterXpAward, standingAward, xpEventId } from '../rules/encounters/encounter-xp.ts'
import { runCommand } from './apply-command.ts'

/** An encounter as its place keeps it, this device or an account. */
type Kept = Pick<DeviceEncounter, 'id' | 'body' | 'revision' | 'status' | 'award'>

export interface AwardedEncounter {
  table: CampaignTable
  award: EncounterAward
  /** It was awarded before, and nothing changed. */
  duplicate: boolean
}

/**
 * Hands out what an encounter left behind, once: whoever keeps both writes the campaign and the encounter, with its
 * award, together. What was handed out already is only told again.
 */
export function awardEncounter(
  table: CampaignTable,
  actor: Actor,
  kept: Kept,
  { revision, xp, receiptId }: { revision: number; xp?: EncounterXpRequest | undefined; receiptId: string },
): AwardedEncounter {
  if (kept.award) return { table, award: kept.award, duplicate: true }
  assertChangeable(kept, revision)
  must(kept.status === 'review', 'Conclude and review this encounter before transferring loot.')
  // Players read the name, and needn't know which earlier fight was copied for this one.
  const body = { ...kept.body, name: originalName(kept.body.name) }
  return award(table, actor, receiptId, (context) => ({
    ...handOutLoot(context, kept.id, body),
    ...(xp && { xp: giveXp(context, receiptId, xp, body.name) }),
  }))
}

/** Gives experience for an encounter whose loot was handed out without any, or that has lost it again; once as well. */
export function awardEncounterXp(
  table: CampaignTable,
  actor: Actor,
  { status, award: known, body }: Kept,
  xp: EncounterXpRequest,
): AwardedEncounter {
  if (status !== 'awarded' || !known) refuse("Transfer this encounter's loot first.")
  const given = standingAward(table, known)
  if (given.xp) return { table, award: given, duplicate: true }
  // The entry of what was taken back keeps its id, and so does the news of it.
  const awardId = known.xp?.id ?? given.receiptId
  return award(table, actor, awardId, (context) => ({
    ...given,
    xp: giveXp(context, awardId, xp, body.name),
  }))
}

/** Changes the campaign by the rules that hold for every command, though none in the vocabulary does this. */
function award(
  table: CampaignTable,
  actor: Actor,
  id: string,
  give: (context: CommandContext) => EncounterAward,
): AwardedEncounter {
  const receipts: EncounterAward[] = []
  const command = defineCommand({
    kind: 'encounter-award',
    onlyDm: "Only the DM can award an encounter's loot.",
    schema: z.strictObject({}),
    describe: () => 'Give an encounter’s loot',
    run(context) {
      receipts.push(give(context))
    },
  })
  const after = runCommand(table, actor, command, { id, kind: command.kind })
  return { table: after, award: receipts[0] ?? refuse('The award could not be recorded.'), duplicate: false }
}

function giveXp(
  context: CommandContext,
  awardId: string,
  request: EncounterXpRequest,
  encounterName: string,
): XpAwardReceipt {
  const { before, now: at } = context
  const plan = planEncounterXpAward(before, request)
  const { unit, remainder, remainderTo } = plan
  const id = `${awardId}-xp`
  const reason = encounterReason(request, encounterName)
  writeXpAward(context, plan, { id: xpEventId(id), reason })
  const shares = plan.shares.map(({ purseId, gain }) => ({ purseId, gain }))
  const total = unit === 'xp' ? shares.reduce((sum, { gain }) => sum + gain, 0) : shares.length
  return { id, at, unit, total, shares, ...(remainder > 0 && { remainder, remainderTo }) }
}
