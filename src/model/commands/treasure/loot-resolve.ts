/*
 * Divides pooled lots among characters and records the outcome. The command passes through a plan
 * first: rollSource supplies the dice, the planner decides the awards, and missing rolls stop the
 * run before a holding moves. Then handOut turns each planned lot into new holdings and ledger
 * lines, and its result feeds the event, the news and the note. What was read before the command
 * decides; changes go to the draft.
 */
import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import { countOf } from '../../base/text.ts'
import { id, quantity } from '../../records/fields.ts'
import { lootFavourSchema } from '../../records/treasure/loot-favour.ts'
import { lootRolls, lootResolutionSchema, type LootResolution } from '../../records/treasure/loot-resolution.ts'
import { favourTotals, type FavourTotals } from '../../rules/treasure/favour-totals.ts'
import { dropLootClaims } from '../../rules/treasure/loot-pool.ts'
import { lootClaimLabels, lootMethodLabels } from '../../rules/treasure/pool-lots.ts'
import { type PlannedLot, planLootResolution } from '../../rules/treasure/resolution/plan-resolution.ts'
import { resolutionExpect } from '../../rules/treasure/resolution/resolution-request.ts'
import type { RollSource } from '../../rules/treasure/resolution/roll-off.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand } from '../define-command.ts'
import { followLot } from '../move-lot.ts'
import { writeNews } from '../write-news.ts'
import { resolutionNote } from './resolution-note.ts'

/**
 * This limits shapes and sizes only. Whether rolls fit the method is left to rollSource, since it
 * depends on several fields together.
 */
const schema = z.strictObject({
  method: lootResolutionSchema.shape.method,
  lots: z
    .array(
      z.strictObject({
        holdingId: id,
        quantity,
        awards: z
          .array(z.strictObject({ purseId: id, quantity }))
          .min(1)
          .max(100)
          .optional(),
      }),
    )
    .min(1)
    .max(50),
  rolls: z.enum(['server', 'manual']).optional(),
  /** What was rolled at the table: for each lot and character the first roll, then those that broke ties. */
  manualRolls: z
    .array(z.strictObject({ holdingId: id, purseId: id, d100: lootRolls }))
    .max(1000)
    .optional(),
  /** Tells what the DM was shown. */
  expect: z.string().min(1).max(64),
  favour: lootFavourSchema.pick({ basis: true }).optional(),
})

type Resolve = z.output<typeof schema>

/** The DM hands things out of the treasure pool: all of them, or none. */
export const lootResolve = defineCommand({
  kind: 'loot-resolve',
  ringsCoins: true,
  goesAlone: 'Submit or discard your pending actions before resolving the treasure pool.',
  // The presence of the key decides, not its value, so a command that leaves favour out doesn't
  // ask for archives.
  readsArchives: (command) => 'favour' in command,
  schema,
  describe: ({ lots, method }) => `Resolve ${countOf(lots.length, 'treasure-pool item')} (${method})`,
  run(context, command) {
    const { before, draft } = context
    const { id: commandId, method, lots: requested, favour } = command
    must(!favour || method !== 'manual', 'Favour whoever is behind applies to random and round-robin resolutions only.')
    const totals = favour && favourTotals(before, favour.basis, { presented: true })
    // Worked out from the state before the command and handed back at the end, where terms sets it
    // beside the value that was sent.
    const resolved = resolutionExpect(before, command, favour && totals && { basis: favour.basis, totals })
    const rollOf = rollSource(context, command)
    const plan = planLootResolution(before, { method, lots: requested }, { rollOf, favour: totals })
    // This has to come before handOut: a plan with gaps in its rolls must not give out a part of
    // the lots.
    must(plan.missing === 0, 'Enter every d100 total, including tie-breaks, before resolving.')

    const lots = plan.lots.map((lot, index) => handOut(context, lot, index))
    // Null means that this plan has no new place in the rotation, so the recorded one stays as it
    // is.
    if (plan.rotationAfter !== null) {
      draft.journal.lootClaims ??= { claims: [] }
      draft.journal.lootClaims.rotation = { lastPurseId: plan.rotationAfter }
    }
    // The set counts a character once, however many lots they win: two lots that both go to Ana
    // read as 2 items to 1 character.
    const recipients = new Set(lots.flatMap(({ awards }) => awards.map(({ purseId }) => purseId)))
    const items = countOf(lots.length, 'item')
    const characters = countOf(recipients.size, 'character')
    const { source } = context.options
    // Anything but manual rolls is recorded under the source of the dice. Without rolls in the
    // command the value is falsy, and the event leaves the key out.
    const rolls = command.rolls === 'manual' ? 'manual' : command.rolls && source
    // The event is filed under one purse, so the fund of the first lot stands for the whole
    // resolution.
    const fundId = lots[0]?.fundId ?? ''
    context.writeEvent({
      summary: `Treasure pool resolved: ${items} to ${characters} (${lootMethodLabels[method]})`,
      purseId: fundId,
      lootResolution: {
        id: commandId,
        method,
        ...(rolls && { rolls }),
        lots,
        ...(plan.rotationAfter !== null && { rotationAfter: plan.rotationAfter }),
        ...(plan.npc && { npc: true }),
      },
      ...(favour && totals && { lootFavour: { id: commandId, basis: favour.basis, ...favoured(plan.lots, totals) } }),
    })
    for (const { id: purseId, name } of before.purses) {
      const text = shareText(name, purseId, lots)
      if (text) writeNews(context, purseId, { text })
    }
    // Players needn't know that the DM's characters received anything.
    const npcId = plan.npc ? [...recipients].find((purseId) => context.isNpc(purseId)) : undefined
    context.writeNote({
      to: npcId === undefined ? 'party' : 'dm',
      purseId: npcId ?? fundId,
      text: resolutionNote(before.purses, lots, favour !== undefined),
    })
    return resolved
  },
  terms: (_, { expect }, resolved) => ({
    'Claims changed. Nothing moved. Review the new preview and confirm again.': [resolved, expect],
  }),
})

/** What somebody got, or else wanted in vain: what is left of a lot can still come to them. */
function shareText(name: string, purseId: string, lots: LootResolution['lots']): string | undefined {
  const isTheirs = (one: { purseId: string }) => one.purseId === purseId
  const won = lots.flatMap((lot) => lot.awards.filter(isTheirs).map(({ quantity: units }) => `${lot.name} × ${units}`))
  // A win ends it here: who got potions but missed a ring reads about the potions alone.
  if (won.length > 0) return `${name} got from the treasure pool: ${won.join(', ')}`
  const lost = lots.filter(
    ({ claims, kept }) => kept === 0 && claims.some((claim) => isTheirs(claim) && claim.choice !== 'pass'),
  )
  if (lost.length === 0) return undefined
  return `Others got what ${name} claimed in the treasure pool: ${lost.map((lot) => lot.name).join(', ')}`
}

/** Who rolls: the dice of whoever carries this out, or the DM, who entered what was rolled at the table. */
function rollSource({ options }: CommandContext, { method, rolls, manualRolls }: Resolve): RollSource | undefined {
  // Other methods must come without rolls, and the planner then gets no roll function.
  if (method !== 'random') {
    must(!rolls && !manualRolls, 'Only random resolutions use rolls.')
    return undefined
  }
  must(rolls, 'Choose server rolls or Pen & Paper rolls.')
  if (rolls === 'manual') {
    must(options.manualRolls, 'The DM has disabled manual rolls for this campaign.')
    // Rounds count from 1 and the list from 0: the first roll is d100[0], the first tie-break
    // d100[1]. A total that wasn't entered gives undefined, which the plan can count as missing.
    return (holdingId, purseId, round) =>
      manualRolls?.find((entry) => entry.holdingId === holdingId && entry.purseId === purseId)?.d100[round - 1]
  }
  must(!manualRolls, 'Server rolls cannot carry entered totals.')
  const { random, source } = options
  // The round is part of the key, so a tie-break asks for another roll than the first one, as in
  // loot-ring-ana-1 and loot-ring-ana-2. Without dice the refusal comes when a roll is asked for,
  // not when the function is made.
  return (holdingId, purseId, round) =>
    random && source
      ? random(`loot-${holdingId}-${purseId}-${round}`)
      : refuse("Treasure-pool rolls are made by the room server or the DM's device. Send the resolution directly.")
}

/** Gives a lot's units to their new owners, and tells it as the history keeps it. */
function handOut(context: CommandContext, planned: PlannedLot, index: number): LootResolution['lots'][number] {
  // What served just the planning is split off, so that it doesn't end up in the recorded lot.
  const { needsRolls: _n, missing: _m, favoured: _f, ...lot } = planned
  const { holdingId, name, unitCopper, kept } = lot
  must(lot.awards.length > 0, `${name} could not be resolved. Nothing moved.`)
  const { run, draft, before } = context
  const pooled = findById(before.holdings, holdingId) ?? refuse(`${name} could not be resolved. Nothing moved.`)
  // The new holdings copy the rest of the item. The pool mark and equipped stay behind, since what
  // was won is neither up for claims nor in use by its new owner.
  const { pool: _pool, equipped: _equipped, uses, ...item } = pooled
  const awards = lot.awards.map(({ purseId, quantity: units, choice }, place) => {
    const suffix = `-${index}-${place}`
    // The id follows from the command and the two positions, so the second award of the first lot
    // ends in -0-1. The same command makes the same ids again, which is how the check below
    // notices a repeat.
    const lotId = derivedId(run.command.id, suffix)
    must(!findById(before.holdings, lotId), 'This resolution was already recorded.')
    // The item in use goes to the first; all others are as good as new.
    const keepsUses = place === 0 && kept === 0
    // Say five potions have 1 of 3 charges in the one in use. If two go to Ana and then three to
    // Ben, Ana's lot has 1 and Ben's 3. If one potion is kept, the old holding retains the 1 and
    // both get 3.
    const theirs = uses && { uses: keepsUses ? uses : { ...uses, current: uses.max } }
    const won = { ...item, ...theirs, id: lotId, purseId, quantity: units }
    draft.holdings.push(won)
    // The last argument counts down to what is kept: three awards with nothing kept pass 2, 1 and
    // 0. It reaches zero only at the last award of a lot that is used up.
    followLot(context, holdingId, won, kept + lot.awards.length - 1 - place)
    context.writeLedgerLine(
      {
        purseId,
        summary: `Treasure pool: ${name} × ${units} (${lootClaimLabels[choice]})`,
        copper: 0,
        transactionType: 'transfer',
        loot: { id: run.command.id, holdingId: lotId, role: 'award', choice, quantity: units, unitCopper },
      },
      suffix,
    )
    return { purseId, quantity: units, choice, holdingId: lotId }
  })
  const left = context.find('holdings', holdingId)
  if (left) left.quantity = kept
  // With units left, the old holding stays in the pool and its claims stay open for them. At zero
  // both the holding and its claims go.
  if (kept === 0) {
    context.remove('holdings', holdingId)
    dropLootClaims(draft, { holdingIds: [holdingId] })
  }
  // These awards replace the planned ones because they carry the ids of the new holdings.
  return { ...lot, awards }
}

/** The totals that decided, and whom they helped. */
function favoured(lots: readonly PlannedLot[], totals: FavourTotals) {
  // Claimants and unmarked characters are merged without duplicates, and someone without a total
  // is recorded with 0 copper.
  const named = new Set(lots.flatMap(({ claims, unmarked }) => [...claims.map(({ purseId }) => purseId), ...unmarked]))
  return {
    totals: Array.from(named, (purseId) => ({ purseId, copper: totals.get(purseId) ?? 0 })),
    lots: lots.flatMap(({ holdingId, favoured: purseIds }) => (purseIds.length > 0 ? { holdingId, purseIds } : [])),
  }
}
