/*
 * Mounts the panel on a scripted responder instead of a server and plays three stories: reading
 * then downloading, opening a report that has no contents, and refreshing while requests fail. The
 * responder tells list requests from single-report requests by whether the query has an id. File
 * saving is replaced by a spy, so the tests can look at what would be written.
 */
import { screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test, vi } from 'vitest'
import { campaign, purse } from '#model/testing/campaign.ts'
import { type AskedQuestion, openPanel } from '../testing/open-panel.tsx'
import { ArchivedReportsPanel } from './archived-reports-panel.tsx'

/**
 * Hoisted because vi.mock is moved above the imports, where an ordinary const would not exist yet.
 */
const saved = vi.hoisted(() => vi.fn(async (_name: string, _value: unknown) => true))
vi.mock('#platform/save-file.ts', () => ({ downloadJson: saved }))
// Clears the recorded calls but keeps the implementation, so saving still resolves to true.
beforeEach(() => saved.mockClear())

const entry = (id: string, fields = {}) => ({ id, name: id, at: 5, code: 'AAAA', campaign: 'Falkson', ...fields })
/**
 * The third entry has the same code under another name, which is why the first test expects a
 * single campaign option bearing the last name.
 */
const reports = [entry('toll'), entry('lost'), entry('gull', { campaign: 'Falkson & Co' })]
const ledger = [{ id: 'l', purseId: 'ana', shopId: null, summary: 'Paid the toll', copper: -5, at: 4 }]
const snapshot = campaign({ purses: [purse()], ledger })

function answer({ query: { id } }: AskedQuestion) {
  if (!id) return { reports: reports.map((report) => ({ ...report, deferred: true })) }
  return { reports: [{ ...entry(id), ...(id === 'lost' ? { error: 'Torn' } : { snapshot }) }] }
}

const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))
/**
 * The replies have no next page and so are never sorted: place is the index in reports.
 */
const row = async (place: number) => {
  const list = await screen.findByRole('list', { name: 'Archived session reports' })
  return within(within(list).getAllByRole('listitem')[place] as HTMLElement)
}

test('a report is fetched when somebody reads it, and kept for the download', async () => {
  const asked = await openPanel(<ArchivedReportsPanel />, answer)
  await screen.findByText('Showing 3 of 3 reports.')
  expect(screen.getAllByRole('option').map(({ textContent }) => textContent)).toEqual([
    'All campaigns',
    'Falkson & Co · AAAA',
  ])
  await userEvent.click((await row(0)).getByRole('button', { name: 'Read report' }))
  await screen.findByText('Paid the toll')
  await press('Download session report')
  expect(saved).toHaveBeenCalledWith('coinreckon-session-toll.json', expect.objectContaining({ ledger }))
  // Two requests and no third: the download reuses the table that the reader already holds.
  expect(asked.map(({ query }) => query)).toEqual([{}, { code: 'AAAA', id: 'toll' }])
})

test('one that doesn’t read says so when it is opened, and is offered no more', async () => {
  await openPanel(<ArchivedReportsPanel />, answer)
  const lost = await row(1)
  await userEvent.click(lost.getByRole('button', { name: 'Download report' }))
  await lost.findByText(/^This archived report cannot be read\./)
  for (const button of lost.getAllByRole('button')) expect(button).toHaveProperty('disabled', true)
  expect(saved).not.toHaveBeenCalled()
})

test('a failed refresh keeps the list and says so', async () => {
  let isDown = false
  await openPanel(<ArchivedReportsPanel />, (question) => {
    if (isDown) throw new Error('The service rests.')
    return answer(question)
  })
  await row(0)
  isDown = true
  await press('Refresh archived reports')
  await screen.findByText('The service rests. The reports below are from the last successful load.')
  await row(2)
})
