/*
 * Plays random ship commands against a harbour, as the DM and two players in turn chosen by a
 * fixed seed. A command is made from what its actor can see of the table, and a table that comes
 * out of it is the start of the next round. There are at least 300 rounds, and up to 3000 as long
 * as some kind of player command has not yet gone through.
 */
import { expect, test } from 'vitest'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { dm, player } from '../../testing/campaign.ts'
import { tryAt } from '../../testing/estate.ts'
import { Chance } from '../../testing/random/chance.ts'
import type { CommandMaker } from '../../testing/random/command-maker.ts'
import { randomShipCommands } from '../../testing/random/ship-commands.ts'
import { harbour } from '../../testing/ship.ts'
import { playerView } from '../../view/player-view.ts'

const makers: readonly CommandMaker[] = randomShipCommands
const seats = [dm, player('ana', 'fund'), { ...player('ben', 'fund'), id: 'bens' }]

test('a player’s device shows what happens with a ship as the room does it', () => {
  const chance = new Chance(15_485_863)
  const untried = new Set(['berth', 'board', 'voyage', 'work', 'name'].map((kind) => `player ship-${kind}`))
  // Random ships sail only between places with such names.
  const text = JSON.stringify(harbour()).replaceAll(/"(?=(?:docks|port|coast)")/g, '"place-')
  let table = JSON.parse(text) as CampaignTable
  for (let round = 0; round < 300 || (untried.size > 0 && round < 3000); round += 1) {
    const maker = makers[round % makers.length]
    const actor = seats[maker?.isPlayersAlone ? 1 + chance.below(2) : chance.below(3)] ?? dm
    const seen = playerView(table, actor, { directory: true })
    // A player's maker is offered just the purses that player owns, while the DM's is offered all
    // that are seen.
    const purses = seen.purses.filter(({ id }) => actor === dm || actor.purseIds.some((own) => own === id))
    const command = { kind: '', ...maker?.({ ...seen, purses }, chance), id: `r${round}` }
    const after = tryAt(table, actor, command)
    // A string means that the command was refused: the table stays as it was, and its kind still
    // counts as untried.
    if (typeof after === 'string') continue
    table = after
    untried.delete(`${actor.role} ${command.kind}`)
  }
  expect([...untried]).toEqual([])
})
