/*
 * Checks that `OfferCounter` keeps what was picked when the goods behind it shrink or vanish. A
 * small host component holds goods and draft, so the test can change the one and read the other.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test } from 'vitest'
import type { Holding } from '#model/records/items/holding.ts'
import { holding } from '#model/testing/campaign.ts'
import { sideOfTray } from '../counter/tray.ts'
import { emptyOffer, OfferCounter } from './offer-counter.tsx'

const flute = holding({ id: 'flute', name: 'Flute', purseId: 'mira', quantity: 1 })
const torches = holding({ id: 'torches', name: 'Torch', purseId: 'mira', quantity: 4 })

test('what somebody else took from the counter stays in the offer, with as many pieces, until it is taken out', async () => {
  // `Counter` hands out its setter and its latest draft through these two at each render.
  let changeGoods: (lots: readonly Holding[]) => void = () => {}
  let draft = emptyOffer
  const asked = () => sideOfTray('mira', draft.ask).items.map(({ holdingId, quantity }) => [holdingId, quantity])
  function Counter() {
    const [ask, setAsk] = useState<readonly Holding[]>([flute, torches])
    const [laid, setLaid] = useState(emptyOffer)
    changeGoods = setAsk
    draft = laid
    const lots = { give: [], ask }
    return <OfferCounter npc="Mira" draft={laid} onChange={setLaid} lots={lots} carried={500} quote={undefined} />
  }
  const routeTree = createRootRoute({ component: Counter })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  await userEvent.click(await screen.findByRole('button', { name: /Flute/ }))
  await userEvent.click(screen.getByRole('button', { name: /Torch/ }))
  // Control+A selects the 1 that a first press laid down, so typing 4 replaces it instead of
  // adding a digit.
  await userEvent.type(screen.getByLabelText('Torch quantity'), '{Control>}a{/Control}4')
  // Takes the flute away altogether and leaves 3 of the 4 torches, so both kinds of loss are
  // covered.
  act(() => changeGoods([{ ...torches, quantity: 3 }]))
  const gone = screen.getByRole('button', { name: 'Flute Gone', pressed: true })
  expect(asked()).toEqual([
    ['flute', 1],
    ['torches', 4],
  ])
  // Pressing a gone tile lays down a count of 0.
  await userEvent.click(gone)
  expect(asked()).toEqual([['torches', 4]])
})
