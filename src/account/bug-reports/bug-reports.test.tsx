/*
 * Drives the whole panel as a user would, with an answer function in place of the service.
 * openPanel gives back the list of requests made, and the tests compare it with what is on screen:
 * who gets to see what, which key a repeated report carries, how pages and inboxes are asked for,
 * and that an unsaved response survives.
 */
import { screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { draftSubjects } from '#shell/drafts/open-drafts.ts'
import { type AskedQuestion, openPanel } from '../testing/open-panel.tsx'
import { BugReportsPanel } from './bug-reports-panel.tsx'

const item = (id: string) => ({ id, title: `Bug ${id}`, status: 'new', priority: 'normal', created_at: 1 })
/**
 * What a single report has beyond its entry in the list. The empty steps and response let a test
 * check what is shown in their absence, and revision 7 has to come back with an update.
 */
const detail = {
  area: 'shops',
  updated_at: 2,
  description: 'It broke.',
  steps: '',
  expected: '',
  diagnostics: {},
  response: '',
  revision: 7,
  history: [],
}

/**
 * Sending a report and reading the list are the same operation, told apart by a title in the body.
 * There is more only after offset 0, which makes two pages.
 */
function answer({ operation, body, query }: AskedQuestion): unknown {
  if (operation === 'reports/detail') return { ...item(String(body['id'])), ...detail }
  if (operation === 'reports/update') return {}
  return body['title'] ? { id: 'new-one' } : { reports: [item('a'), item('b')], hasMore: query['offset'] === '0' }
}

const signedIn = (role: AccountRole) => ({ userId: 'ann', role })

const press = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }))
const write = (name: string, text: string) => userEvent.type(screen.getByRole('textbox', { name }), text)
const choose = (name: string, option: string) => userEvent.selectOptions(screen.getByRole('combobox', { name }), option)

test('a guest is asked to sign in, and nothing is loaded', async () => {
  const asked = await openPanel(<BugReportsPanel />, answer)
  screen.getByText('Sign in above to report a bug and track its progress.')
  expect([screen.queryByText('Report a bug'), asked]).toEqual([null, []])
})

test('a report that is tried again has the same key, and any other its own', async () => {
  // While this holds, sending fails but the list still loads.
  let isDown = true
  const asked = await openPanel(<BugReportsPanel {...signedIn('member')} />, (question) => {
    if (isDown && question.body['title']) throw new Error('The service rests.')
    return answer(question)
  })
  // The bodies of the reports sent, in order and with the failed tries among them; requests for
  // the list are left out.
  const sent = () => asked.flatMap(({ operation, body }) => (operation === 'reports' && body['title'] ? [body] : []))
  // Waits for the request, then for the button to have its usual name back. It reads "Submitting…"
  // until the answer is in, and a press before that would be ignored.
  const submit = async () => {
    const before = sent().length
    await press('Submit bug report')
    await waitFor(() => expect(sent()).toHaveLength(before + 1))
    await screen.findByRole('button', { name: 'Submit bug report' })
  }
  const fill = async () => {
    await write('Bug title', 'Coins vanish')
    await write('What went wrong?', 'Gone.')
  }
  await userEvent.click(await screen.findByText('Report a bug'))
  await fill()
  await choose('Bug area', 'shops')
  await submit()
  await submit()
  // Adds the device details, so the third try is a different report from the first two.
  await userEvent.click(screen.getByRole('checkbox'))
  await submit()
  isDown = false
  await submit()
  await screen.findByText('Report received. Reference: new-one')
  expect(draftSubjects()).toHaveLength(0)
  // Area and checkbox aren't set again, since they outlast a successful send. The fifth report
  // thus equals the fourth in content.
  await fill()
  await submit()
  const keys = sent().map(({ requestKey }) => requestKey)
  // Each key becomes the place where it first appeared. Tries 0 and 1 share one, 2 and 3 share the
  // next, and 4 has its own despite the same content, because 3 had been accepted.
  expect(keys.map((key) => keys.indexOf(key))).toEqual([0, 0, 2, 2, 4])
  expect(sent().map(({ diagnostics }) => Object.keys(diagnostics as object).length)).toEqual([0, 0, 4, 4, 4])
  expect(sent().at(-1)).toMatchObject({ area: 'shops' })
})

// Signed in as a moderator, to show that this role gets neither the choice of inbox nor the triage
// form.
test('members see their own reports, page by page', async () => {
  const asked = await openPanel(<BugReportsPanel {...signedIn('moderator')} />, answer)
  await screen.findByText('Bug a')
  expect(screen.queryByRole('combobox', { name: 'Report inbox' })).toBeNull()
  await press('Next reports')
  await screen.findByText('Bug a')
  expect(screen.getByRole('button', { name: 'Next reports' })).toHaveProperty('disabled', true)
  await press(/^Bug a/)
  await screen.findByText('No response yet.')
  expect(screen.queryByText('Steps to reproduce')).toBeNull()
  expect(screen.queryByRole('form', { name: 'Administrator triage' })).toBeNull()
  // The list is longer than the screen: whoever opens a report goes there, and back again.
  expect(document.activeElement).toBe(screen.getByRole('region', { name: 'Report details' }))
  await press('Close report')
  expect(document.activeElement).toBe(screen.getByRole('button', { name: /^Bug a/ }))
  // Both pages hold the same two reports, so the requests have to tell them apart. The third is
  // for the details and has no scope; closing the report adds no fourth.
  expect(asked.map(({ query }) => query['scope'] + (query['offset'] ?? ''))).toEqual([
    'mine0',
    'mine20',
    expect.anything(),
  ])
})

test('an administrator’s answer isn’t lost by looking at another report', async () => {
  const asked = await openPanel(<BugReportsPanel {...signedIn('admin')} />, answer)
  await screen.findByText('Bug a')
  // Leaves the first page on purpose: the last check can then show that switching the inbox went
  // back to offset 0.
  await press('Next reports')
  await choose('Report inbox', 'all')
  await screen.findByText('Administrator report inbox')
  await press(/^Bug a/)
  await screen.findByText('It broke.')
  await write('Response to reporter', 'Next week')
  // The report is already open, so this press neither asks nor empties the response.
  await press(/^Bug a/)
  await press(/^Bug b/)
  // After the refusal report "a" stays open with its text.
  await answerQuestion('Discard unsaved administrator response changes?', false)
  expect(screen.getByRole('textbox', { name: 'Response to reporter' })).toHaveProperty('value', 'Next week')

  await choose('Report status', 'planned')
  await press('Save report update')
  await screen.findByText('Report updated.')
  // The priority wasn't touched and is sent all the same, as the whole draft goes out.
  expect(asked.find(({ operation }) => operation === 'reports/update')?.body).toEqual({
    id: 'a',
    status: 'planned',
    priority: 'normal',
    response: 'Next week',
    revision: 7,
  })
  await waitFor(() => expect(draftSubjects()).toHaveLength(0))
  // The last reading of the list is the one after the save, and it keeps the chosen inbox.
  expect(asked.findLast(({ operation }) => operation === 'reports')?.query).toMatchObject({ scope: 'all', offset: '0' })
})
