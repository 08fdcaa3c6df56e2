/*
 * Random estate and item commands are played by a DM and two players against one campaign table,
 * and each command is built from what the acting seat can see. Accepted commands carry the table
 * forward, and refused ones leave it as it was. The run counts as complete once the kinds and the
 * status that are listed as untried have all occurred.
 */
import { expect, test } from 'vitest'
import { dm, holding, player } from '../../testing/campaign.ts'
import { estate, inMill, tryAt } from '../../testing/estate.ts'
import { Chance } from '../../testing/random/chance.ts'
import type { CommandMaker } from '../../testing/random/command-maker.ts'
import { randomEstateCommands } from '../../testing/random/estate-commands.ts'
import { randomItemCommands } from '../../testing/random/item-commands.ts'
import { playerView } from '../../view/player-view.ts'

const seats = [dm, player('ana', 'fund'), { ...player('ben', 'fund'), id: 'ben-seat' }]
const makers: readonly CommandMaker[] = [...randomEstateCommands, ...randomItemCommands]
const timber = { materialKey: 'timber', weight: 3, custody: inMill }
const goods = [
  holding({ id: 'charm', name: 'Charm', quantity: 60, weight: 1 }),
  holding({ id: 'wand', purseId: 'ben', quantity: 40, weight: 1, uses: { current: 2, max: 7, whenEmpty: 'keep' } }),
  holding({ id: 'beams', purseId: 'fund', quantity: 90, ...timber }),
  holding({ id: 'relic', purseId: 'fund', quantity: 90, ...timber, unidentified: { name: 'Old bone', weight: 1 } }),
]

test('a player’s device shows what happens at a property as the room does it', () => {
  const chance = new Chance(15_485_863)
  // Two sorts of entry share this set: a role with a command kind, and the bare withdrawal status
  // `fulfilled`, which is looked up in the journal.
  const untried = new Set([
    'player estate-storage',
    'player estate-withdrawal-review',
    'player estate-job',
    'dm estate-job-resolution',
    'dm item-unidentify',
    'fulfilled',
  ])
  let table = estate({ goods })
  // The rarest need some luck. A property that has stood for long makes each round slow: a new one takes its place.
  for (let round = 0; round < 120 * makers.length || (untried.size > 0 && round < 5000); round += 1) {
    if (round % 400 === 0) table = estate({ goods })
    const maker = makers[round % makers.length]
    // Seat 0 is the DM, so `1 + below(2)` picks ana's or ben's seat for commands that only players
    // give.
    const actor = seats[maker?.isPlayersAlone ? 1 + chance.below(2) : chance.below(3)] ?? dm
    const seen = playerView(table, actor, { directory: true })
    // Players choose among their own purses, while the DM chooses among all that are seen.
    const purses = seen.purses.filter(({ id }) => actor === dm || actor.purseIds.some((own) => own === id))
    const command = { kind: '', ...maker?.({ ...seen, purses }, chance), id: `r${round}` }
    // A player asks for what the DM moves from afar.
    const after = tryAt(table, actor, actor === dm ? command : { ...command, override: false })
    if (typeof after === 'string') continue
    table = after
    untried.delete(`${actor.role} ${command.kind}`)
    for (const { status } of table.journal.propertyOperations?.withdrawals ?? []) untried.delete(status)
  }
  expect([...untried]).toEqual([])
})
