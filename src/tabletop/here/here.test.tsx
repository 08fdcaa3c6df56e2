/*
 * Checks the "Here" panel in its modes here, away and nowhere, and the service panel for a record
 * that cannot be reached. A small set of rows and props is shared, and each test overrides only
 * what it is about. Elements are looked up by role and accessible name, so the labels count as
 * part of the expected behaviour.
 */
import { render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import type { HereRow, PlaceServiceGroup } from '#model/rules/here/place-service-row.ts'
import { campaign } from '#model/testing/campaign.ts'
import { HerePanel, type HerePanelProps } from './here-panel.tsx'
import { MapServicePanel } from './map-service-panel.tsx'

/**
 * Builds an open shop that everybody may see, with the id doubling as its label; `fields` comes
 * last and so replaces any of these.
 */
const row = (id: string, group: PlaceServiceGroup, fields: Partial<HereRow> = {}): HereRow => ({
  reference: { kind: 'shop', id },
  label: id,
  group,
  kind: 'Shop',
  detail: 'Open',
  action: 'Shop',
  dmOnly: false,
  ...fields,
})

/**
 * One plain row, one that cannot be used and one for the DM alone, so each state of a row occurs
 * once.
 */
const rows = [
  row('Mill', 'shops'),
  row('Inn', 'services', { disabled: 'Closed' }),
  row('Den', 'shops', { dmOnly: true }),
]
const quests = [{ id: 'q', title: 'A lost horse', detail: 'Quest' }]

const props: HerePanelProps = {
  sheet: { mode: 'here', locationName: 'Port', rows },
  dm: true,
  close: vi.fn(),
  open: vi.fn(),
  locate: vi.fn(),
  // Only one row can be found on the map, which lets the first test check both that the button
  // appears and that it is missing.
  canLocate: ({ id }) => id === 'Mill',
  quests,
  openQuest: vi.fn(),
}

const button = (name: string) => screen.getByRole('button', { name })

test('the panel filters what is here, and opens it', async () => {
  const { rerender } = render(<HerePanel {...props} />)
  const filters = within(screen.getByRole('group', { name: 'Filter places' }))
  // Three rows and one quest make the 4 under All, and People keeps its chip although nobody is
  // there.
  expect(filters.getAllByRole('button').map(({ textContent }) => textContent)).toEqual([
    'All 4',
    'Quests 1',
    'Shops 2',
    'People 0',
    'Services 1',
  ])
  screen.getByText('Open · DM only')
  expect(button('Shop: Inn')).toHaveProperty('disabled', true)
  await userEvent.click(button('Shop: Mill'))
  expect(props.open).toHaveBeenCalledWith(rows[0])
  await userEvent.click(button('Show Mill on the map'))
  expect(props.locate).toHaveBeenCalledWith(rows[0]?.reference)
  expect(screen.queryByRole('button', { name: 'Show Den on the map' })).toBeNull()

  await userEvent.click(button('Quests 1'))
  expect(screen.queryByText('Mill')).toBeNull()
  // The group moved on: the filter stays as it is until another one is chosen.
  rerender(<HerePanel {...props} quests={[]} />)
  // The quest list is gone and the filter still hides the three rows, so no list at all may be
  // left.
  expect(screen.queryByRole('list')).toBeNull()
  await userEvent.click(button('People 0'))
  expect(screen.queryByRole('list')).toBeNull()
})

test('at another place, only the ways on the map work', async () => {
  const backToParty = vi.fn()
  // Without `as const` the mode would widen to string and no longer fit any variant of the sheet.
  const sheet = { mode: 'away', placeName: 'Mill', partyPlace: 'on the road', rows } as const
  render(<HerePanel {...props} sheet={sheet} dm={false} backToParty={backToParty} />)
  screen.getByText(/^Viewing only\. The party is on the road, not Mill\./)
  // This row carries no reason for being disabled: the missing press handler alone turns it off.
  expect(button('Shop: Mill')).toHaveProperty('disabled', true)
  await userEvent.click(button('Back to where the party is'))
  expect(backToParty).toHaveBeenCalled()
})

test('a group at sea is told so, and not to ask for a place', () => {
  // Even the DM, whose `dm: true` comes from the shared props, gets no request to set a location
  // while the group is aboard.
  render(<HerePanel {...props} sheet={{ mode: 'nowhere' }} atSea="At sea · Gull" />)
  screen.getByText('At sea · Gull')
  expect(screen.queryByText(/^Set the party's location/)).toBeNull()
})

test('a record that is gone says so, and can be closed', async () => {
  const close = vi.fn()
  // The empty slots do no harm, since the access check returns before any slot is looked at.
  render(<MapServicePanel reference={{ kind: 'shop', id: 'gone' }} table={campaign()} slots={{}} close={close} />)
  screen.getByText('This record is no longer available here. Your map view does not grant remote access.')
  await userEvent.click(button('Close service'))
  expect(close).toHaveBeenCalled()
})
