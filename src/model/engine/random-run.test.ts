import { expect, test } from 'vitest'
import { canonicalJson } from '../base/canonical-json.ts'
import { coinsToCopper } from '../base/money/coins.ts'
import { Refusal } from '../base/refusal.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import { dm, player } from '../testing/campaign.ts'
import { Chance } from '../testing/random/chance.ts'
import { randomCampaign } from '../testing/random/random-campaign.ts'
import { randomImports } from '../testing/random/import-commands.ts'
import { randomCommands } from '../testing/random/random-commands.ts'
import { applyCommand } from './apply-command.ts'

const allMoney = (table: CampaignTable) => table.purses.reduce((sum, purse) => sum + coinsToCopper(purse.coins), 0)

/** What the ledger says came in and went out. */
function booked(before: CampaignTable, after: CampaignTable): number {
  const old = new Set(before.ledger)
  return after.ledger.reduce((sum, line) => sum + (old.has(line) ? 0 : line.copper), 0)
}

const makers = [...randomCommands, ...randomImports]

/** Commands that move money only within the party. */
const inside = new Set(['give', 'coin-split', 'coin-exchange', 'restock', 'loan', 'payment-request'])

const outcomes = new Map<string, { applied: number; refused: number }>()

test.each([1, 2, 3, 4])('thousands of commands keep every copper (seed %i)', (seed) => {
  const chance = new Chance(seed * 7919)
  let table = randomCampaign()
  for (let round = 0; round < 2500; round += 1) {
    const maker = makers[round % makers.length]
    const text = round % 50 === 0 ? canonicalJson(table) : ''
    let kind = ''
    try {
      const command = { ...maker?.(table, chance), id: `r${round}` }
      kind = String(command.kind)
      const actor = chance.below(4) ? dm : player('ana', 'fund')
      const after = applyCommand(table, actor, command, { source: 'local' })
      expect(allMoney(after) - allMoney(table)).toBe(booked(table, after))
      if (inside.has(kind)) expect(allMoney(after)).toBe(allMoney(table))
      for (const { merchantPurse = 0 } of after.shops)
        expect(Number.isSafeInteger(merchantPurse) && merchantPurse >= 0).toBe(true)
      count(kind, 'applied')
      if (text) expect(canonicalJson(table)).toBe(text)
      table = after
    } catch (error) {
      // Whatever goes wrong with a command, it goes wrong in words.
      if (!(error instanceof Refusal)) throw error
      if (text) expect(canonicalJson(table)).toBe(text)
      count(kind, 'refused')
    }
  }
  expect(JSON.stringify([table.notes, table.ledger.map((line) => line.summary)])).not.toContain('Relic of Doom')
})

test('every kind of command succeeded in some of these runs, or they would prove nothing about it', () => {
  const neverApplied = [...outcomes].filter(([kind, { applied }]) => kind && applied === 0)
  expect(neverApplied).toEqual([])
})

function count(kind: string, outcome: 'applied' | 'refused') {
  const counts = outcomes.get(kind) ?? { applied: 0, refused: 0 }
  counts[outcome] += 1
  outcomes.set(kind, counts)
}
