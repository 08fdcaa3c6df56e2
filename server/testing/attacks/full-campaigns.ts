import { rejects } from 'node:assert/strict'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { host, send } from '../play.ts'
import { type Attack, onceLetIn, type Target } from './besieged-server.ts'

/** Sends the same batch until the room has had enough of it. */
async function flood({ server, player }: Target, command: object): Promise<void> {
  const commands = Array.from({ length: 50 }, () => command)
  await rejects(async () => {
    for (let round = 0; round < 200; round += 1) await onceLetIn(() => send(server, player, commands))
  }, /nothing was changed/)
}

const floods = {
  'private journal entries': { kind: 'journal-note', title: 'Mine', text: 'x'.repeat(7000), visibility: 'player' },
  'requests for loans': { kind: 'loan', copper: 1, note: 'x'.repeat(1000) },
  messages: { kind: 'message', to: 'party', text: 'x'.repeat(500) },
}

/** What is stored fills the campaign of others, or the server's memory. */
export const fullCampaigns: Attack[] = [
  ...Object.entries(floods).map(([what, command]) => ({
    name: `a player who fills the campaign with ${what}`,
    run: (target: Target) => flood(target, { ...command, purseId: 'purse-5' }),
  })),
  {
    name: 'a portrait that changes all the time, as large as it may be, and larger',
    async run({ server, token }) {
      const dm = await host(server, campaign(), { token })
      let before = purse()
      const show = async (length: number, letter: string) => {
        const after = { ...before, portrait: `data:image/png;base64,${letter.repeat(length)}` }
        await send(server, dm, [{ kind: 'patch', changes: [{ store: 'purses', id: before.id, before, after }] }])
        before = after
      }
      await rejects(show(7_000_000, 'A'), /too large/)
      for (let round = 0; round < 30; round += 1) await show(900_000 + 4 * round, 'B')
    },
  },
  {
    name: 'campaigns of a thousand short evenings that are refused each time',
    async run({ server, token }) {
      const image = `/art/room-image-${'a'.repeat(64)}.webp`
      const map = { id: 'docks', name: 'Docks', image, locationId: null, visible: true, anchors: [], markers: [] }
      const reports = Array.from({ length: 1400 }, (_, at) => ({
        id: `evening-${at}`,
        name: '',
        at,
        snapshot: JSON.stringify({ ...campaign(), at }),
      }))
      const journal = { ...campaign().journal, reports, world: { ...emptyWorld(), maps: [map] } }
      for (let round = 0; round < 4; round += 1)
        await rejects(host(server, campaign({ journal }), { token }), /picture of a map is missing/)
    },
  },
]
