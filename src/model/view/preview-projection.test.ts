/*
 * Projects small campaigns for the holder of the purse `ana` and compares the coins, portraits,
 * ledger lines and journal entries that remain. The position handed to `table`, or its absence,
 * sets the case of travelling with the party apart from the case of being away.
 */
import { expect, test } from 'vitest'
import type { CharacterPosition } from '../records/party/character-position.ts'
import { emptyWorld } from '../records/world/world-state.ts'
import { campaign, position, purse } from '../testing/campaign.ts'
import { previewProjection } from './preview-projection.ts'

const line = (purseId: string, summary: string) => ({ id: purseId, purseId, shopId: null, summary, copper: 1, at: 1 })

const portrait = '/art/ben.webp'
/**
 * The first purse takes the helper's default id, which the expectations show to be `ana`. The
 * `spy` purse and its ledger line are there to be left out of the results.
 */
const table = (...characterPositions: CharacterPosition[]) =>
  campaign({
    purses: [
      purse({ profileId: 'p' }),
      purse({ id: 'ben', name: 'Ben', portrait }),
      purse({ id: 'fund', name: 'Fund', kind: 'party' }),
      purse({ id: 'spy', name: 'Spy', control: 'npc' }),
    ],
    ledger: [line('ana', 'Found a coin'), line('ben', 'Lost a coin'), line('fund', 'x'), line('spy', 'x')],
    journal: { world: { ...emptyWorld(), characterPositions } },
  })

const money = (shown: ReturnType<typeof table>) => shown.purses.map(({ id, coins }) => `${id} ${coins.gp}`)

test('who travels with the party counts its money and reads where it went', () => {
  const view = previewProjection(table(), { purseIds: ['ana'] })
  expect(money(view)).toEqual(['ana 100', 'ben 100', 'fund 100'])
  expect(view.purses[1]).toMatchObject({ portrait })
  expect(view.ledger.map(({ summary }) => summary)).toEqual(['Found a coin', 'Lost a coin', 'x'])
})

test('the DM reads no page that the player keeps to themselves', () => {
  const page = {
    id: 'p',
    at: 1,
    authorId: 'ana',
    purseId: 'ana',
    visibility: 'player' as const,
    title: 'Mine',
    text: '',
    reportIds: [],
  }
  // The two pages differ only in id and visibility, so nothing else can decide which one stays.
  const entries = [page, { ...page, id: 'q', visibility: 'party' as const }]
  const view = previewProjection(campaign({ ...table(), journal: { entries } }), { purseIds: ['ana'] })
  expect(view.journal.entries?.map(({ id }) => id)).toEqual(['q'])
})

test('who is away counts only the own money', () => {
  const view = previewProjection(table(position({ inParty: false })), { purseIds: ['ana'] })
  // Ben is still listed, but his coins read 0 instead of 100, and the fund is gone altogether.
  expect(money(view)).toEqual(['ana 100', 'ben 0'])
  expect(view.ledger.map(({ id }) => id)).toEqual(['ana'])
})
