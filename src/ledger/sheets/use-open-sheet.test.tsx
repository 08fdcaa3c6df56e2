import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { runCommand } from '../run.ts'
import { followCampaign, getSnapshot } from '../snapshot.ts'
import type { OpenSheet } from './sheet-requests.ts'
import { useOpenSheet } from './use-open-sheet.ts'

const sheet = { ...blankCharacterSheet(), name: 'Ana', hp: 20, maxHp: 25, tempHp: 2 }
const start = campaign({ purses: [purse({ sheet })] })

let close: () => void
let shown: { current: OpenSheet | undefined }
beforeEach(async () => {
  await emptyDevice()
  await changeCampaign(() => start)
  close = followCampaign()
  await waitFor(() => expect(getSnapshot().ready).toBe(true))
  shown = renderHook(() => useOpenSheet('ana')).result
})
afterEach(() => act(close))

const saved = async (): Promise<CampaignTable['purses'][number] | undefined> =>
  (await readCampaign()).purses.find(({ id }) => id === 'ana')
const finished = () => waitFor(() => expect(shown.current).toMatchObject({ isSaving: false, isDirty: false }))

test('each press of a quick button counts, in fewer saves', async () => {
  for (let press = 0; press < 10; press += 1) act(() => shown.current?.changeHitPoints(-1))
  expect(shown.current?.sheet).toMatchObject({ hp: 12, tempHp: 0 })
  await finished()
  expect(shown.current?.sheet).toMatchObject({ hp: 12, tempHp: 0 })
  expect(await saved()).toMatchObject({ sheetRevision: 2, sheet: { hp: 12, tempHp: 0 } })
})

test('what the user didn’t touch follows the campaign, and what waits is saved on top of it', async () => {
  act(() => shown.current?.change({ notes: 'Owes Ben' }))
  act(() => shown.current?.changeHitPoints(1))
  await act(() => runCommand({ kind: 'xp-award', unit: 'xp', rule: 'each', amount: 50, purseIds: ['ana'] }))
  expect(shown.current).toMatchObject({ isDirty: true, sheet: { xp: 50, notes: 'Owes Ben', hp: 21 } })
  await act(() => shown.current?.save() ?? Promise.resolve())
  expect(shown.current).toMatchObject({ error: '', isDirty: false, notice: 'Character saved to this campaign.' })
  expect(await saved()).toMatchObject({ sheet: { xp: 50, notes: 'Owes Ben', hp: 21 } })
})
