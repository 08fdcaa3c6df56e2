/*
 * Brings a fight about without playing through the screens for it. The encounter is created and
 * started through the account's own operations, with the account's token; the map is then changed
 * in the room by a single batch, with the code and token of the seat that the DM's page keeps. The
 * id that the creation answers with goes into the start, the tokens and the binding, so these
 * steps can't change places.
 */
import { randomUUID } from 'node:crypto'
import type { Page } from 'playwright-core'
import type { SentPath, SentTo } from '#contract/accounts/account-operations.ts'
import { callServer } from '#contract/call-server.ts'
import { tabletopProtocol } from '#contract/rooms/room-answers.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import type { DmAccount } from './dm-account.ts'

interface Fight {
  account: DmAccount
  map: MapRecord
  name: string
  /** In their order; the first one acts. Tokens fight under their own ids, characters under their purses'. */
  combatants: readonly Combatant[]
}

/** Takes an encounter onto a map of the room that a DM's page is in, and begins it. */
export async function startFight(dm: Page, { account, map, name, combatants }: Fight): Promise<string> {
  const site = new URL(dm.url()).origin
  // Node's fetch knows no page to complete a path from, so the site goes in front. `callServer` is
  // given the same function and reaches the same server.
  const send: typeof fetch = (path, init) => fetch(`${site}${path as string}`, init)
  const ask = async <Path extends SentPath>(path: Path, body: SentTo<Path>) => {
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${account.token}` }
    const answer = await send(`/api/account/${path}`, { method: 'POST', headers, body: JSON.stringify(body) })
    if (!answer.ok) throw new Error(await answer.text())
    return answer.json()
  }
  // The page must have its seat in the room by now: code and token are read from its storage, not
  // passed in.
  const seat = await dm.evaluate(() => {
    const key = Object.keys(localStorage).find((one) => one.startsWith('velto.cloud.v2.'))
    return JSON.parse(localStorage.getItem(key ?? '') ?? '{}') as { code: string; token: string }
  })
  const { code, token } = seat
  const encounter = { ...newEncounter(), name, combatants: [...combatants], activeId: combatants[0]?.id ?? '' }
  const { id } = (await ask('encounters/create', { code, encounter })) as { id: string }
  await ask('encounters/start', { id, revision: 0 })
  const { id: mapId, grid, tokens = [] } = map
  // Tokens of characters stay as they are. Another token takes its own id as `combatantId`, so its
  // combatant has to carry that very id.
  const edits = tokens
    .filter((before) => before.kind !== 'character')
    .map((before) => ({ tokenId: before.id, before, token: { ...before, encounterId: id, combatantId: before.id } }))
  const binding = {
    id: randomUUID(),
    encounterId: id,
    encounterRevision: 0,
    mapId,
    mode: 'grid',
    phase: 'active',
    gridFingerprint: canonicalJson(grid),
    scaleConfirmed: true,
    showPlayers: true,
    returnMapId: mapId,
    returnCamera: { x: 0.5, y: 0.5, zoom: 1 },
  }
  // Without such tokens the edit is left out altogether, and the transition goes alone.
  const commands = [
    ...(edits.length > 0 ? [{ id: randomUUID(), kind: 'map-tokens-edit', mapId, edits }] : []),
    { id: randomUUID(), kind: 'map-combat-transition', before: null, binding, beforeSession: null },
  ]
  await callServer('submitCloudBatch', { code, token, tabletopProtocol, batchId: randomUUID(), commands }, send)
  return id
}
