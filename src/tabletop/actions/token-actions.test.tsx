import { expect, test } from 'vitest'
import { toast } from '#platform/toasts.ts'
import { campaign, mapRecord } from '#model/testing/campaign.ts'
import { type TokenActions, tokenActionsOn } from './token-actions.ts'

const ana = { id: 'a', label: 'Ana', kind: 'character', entityId: 'ana', column: 1, row: 1, visibility: 'party' }
const grid = { columns: 9, rows: 9 }
const yard = mapRecord('yard', { grid, tokens: [ana] })
const hall = mapRecord('hall', { name: 'Hall', grid })
const bo = { ...ana, id: 'b', label: 'Bo', entityId: 'bo', column: 7 }
/**
 * Only the middle is revealed, from 0.45 to 0.55 each way. On nine squares that lies within the
 * fifth, which spans about 0.44 to 0.56, so of two tokens that arrive one is seen and one stays
 * under the fog.
 */
const fog = {
  enabled: true,
  shapes: [{ id: 's', kind: 'rectangle', reveal: true, a: { x: 0.45, y: 0.45 }, b: { x: 0.55, y: 0.55 } }],
}
const crypt = mapRecord('crypt', { name: 'Crypt', grid, tabletop: { fog } })
const cellar = mapRecord('cellar', { name: 'Cellar', grid, tabletop: { fog: { enabled: true } } })

const vault = mapRecord('vault', { name: 'Vault', grid, visible: false })

test.each<[string, (actions: TokenActions) => unknown, description?: string]>([
  ['1 character is hidden, also from whoever plays them', (actions) => actions.hide(yard.tokens ?? [], true)],
  ['1 token sent to Hall', (actions) => actions.send(yard.tokens ?? [], hall)],
  ['1 token sent to Vault', (actions) => actions.send(yard.tokens ?? [], vault), 'Players don’t see Vault yet.'],
  [
    '1 token sent to Cellar; the fog there hides them from players',
    (actions) => actions.send(yard.tokens ?? [], cellar),
  ],
  [
    '2 tokens sent to Crypt; the fog there hides 1 of them from players',
    (actions) =>
      actions.send([...(yard.tokens ?? []), ...(mapRecord('gate', { grid, tokens: [bo] }).tokens ?? [])], crypt),
  ],
])('the DM hears who loses sight of themselves: %s', async (title, run, description) => {
  const tools = {
    selection: { select() {} },
    act: (_: unknown, tell: (outcome: object) => void) => tell({ status: 'committed' }),
  }
  const input = { map: yard, table: campaign(), tools, selectMap() {} }
  run(tokenActionsOn(input as unknown as Parameters<typeof tokenActionsOn>[0]))
  await expect.poll(() => toast.getToasts().at(-1)).toMatchObject({ title, ...(description && { description }) })
  // Otherwise the next row could find this toast as the latest one.
  toast.dismiss()
})
