/*
 * Drives the staff panels as a user would, against a stubbed fetch. A test fills answers by
 * operation, opens a panel inside an in-memory router, presses buttons and answers dialogs, then
 * checks the screen and what was collected in sent. Replacing an answer halfway through plays a
 * change on the server between two requests. The hook below empties sent and renews the stub
 * before each test but leaves answers alone, so a test has to set them before it opens a panel.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ReactNode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { AccountRole } from '#contract/accounts/account-operations.ts'
import type { StaffMember } from '#contract/accounts/staff-operations.ts'
import { getDialog } from '#platform/dialogs.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { noTotals } from '../../server/staff/room-totals.ts'
import { CommunityReportsPanel } from './community-reports-panel.tsx'
import { MemberManagement } from './member-management.tsx'
import { OwnerControls } from './owner-controls.tsx'

/** What the account service was asked to do, and what it answers to each question. */
const sent: [operation: string, body: unknown][] = []
/**
 * Keyed by operation without its query string. An Error stands for a refusal, and its message
 * becomes the text of the fault.
 */
let answers: Record<string, object | Error>

beforeEach(() => {
  sent.length = 0
  // Stubbed anew for each test, since one of them puts its own fetch in place of this.
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit = {}) => {
    const operation = address.replace(/^.*\/api\/account\//, '')
    // Loads carry no text body and are left out, so the tests can compare sent with the exact list
    // of changes asked for.
    if (typeof body === 'string') sent.push([operation, JSON.parse(body)])
    // The query is cut for the lookup but stays in what sent records. An operation without an
    // answer succeeds with an empty object.
    const answer = answers[operation.replace(/\?.*/, '')] ?? {}
    return answer instanceof Error ? Response.json({ error: answer.message }, { status: 409 }) : Response.json(answer)
  })
})

/**
 * Waiting for the router before rendering means that the root route is already matched when the
 * panel first appears.
 */
async function open(content: ReactNode) {
  const routeTree = createRootRoute({ component: () => content })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  await router.load()
  render(<RouterProvider router={router as never} />)
}

/**
 * Waits for the button to appear, so a press may directly follow an action whose result is still
 * loading. A name given as a string has to match the whole label.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
const optionsOf = (label: string) =>
  within(screen.getByLabelText(label))
    .getAllByRole('option')
    .map(({ textContent }) => textContent)

const member = (fields: Partial<StaffMember>): StaffMember => ({
  id: 'ann',
  name: 'Ann',
  email: 'ann@example.org',
  role: 'member',
  status: 'active',
  ban_until: null,
  member_since: 1,
  last_online: null,
  revision: 3,
  ...fields,
})

/**
 * Three members come back although the total is 31, so the line about the page shows what is
 * derived from the total and not from the rows. Mo, a moderator, is there as somebody whom another
 * moderator may not act on.
 */
function openMembers(role: AccountRole) {
  const members = [member({}), member({ id: 'ben', name: 'Ben' }), member({ id: 'mo', name: 'Mo', role: 'moderator' })]
  answers = {
    'staff/members': { members, total: 31 },
    'staff/member': { profile: { portrait: '', introduction: '', contact_email: '' }, history: [] },
  }
  return open(<MemberManagement userId="me" role={role} />)
}

test('each role is offered what it may do, and nothing about who is protected from it', async () => {
  await openMembers('moderator')
  await press('Manage Ann')
  expect(optionsOf('Member action')).toEqual(['Issue warning', 'Ban account', 'Clear profile content'])
  await userEvent.selectOptions(screen.getByLabelText('Member action'), 'Ban account')
  // A moderator gets no permanent ban here; the owner picks one in the next test.
  expect(optionsOf('Ban duration')).toEqual(['1 day', '7 days', '30 days'])
  await press('Close member details')
  await answerQuestion('Discard the unsaved moderation action and reason?', true)
  await press('Manage Mo')
  await screen.findByText('This account is protected from actions by your role.')
  // The sentence awaited above shows that Mo's details have arrived. Without that wait the field
  // could be missing just because nothing was rendered yet.
  expect(screen.queryByLabelText('Member action')).toBeNull()
})

test('a draft outlives a refusal and a refresh, which brings the revision that was missing', async () => {
  await openMembers('owner')
  expect(await screen.findByText('31 members · Showing 1–30')).toBeTruthy()
  await press('Manage Ann')
  await userEvent.selectOptions(await screen.findByLabelText('Member action'), 'Ban account')
  await userEvent.selectOptions(screen.getByLabelText('Ban duration'), 'Permanent')
  await userEvent.type(screen.getByLabelText('Moderation reason'), 'Spam ')

  // From here on this one operation is refused with status 409, while the list still gives Ann
  // revision 3.
  answers['staff/action'] = new Error('This member changed meanwhile.')
  await press('Apply member action')
  // The s flag lets the lookahead run across line breaks, so it covers the whole rest of the body:
  // a permanent ban must not mention an expiry.
  await waitFor(() => expect(getDialog()?.options.body).toMatch(/^Ban Ann permanently\.\n\n(?!.*Scheduled expiry)/s))
  await answerQuestion('Apply this member action?', true)
  await screen.findByText(/^Your action and reason are still here\./)

  // The refresh brings Ann with revision 4 while her details stay open, and the action is accepted
  // from now on.
  answers = { ...answers, 'staff/members': { members: [member({ revision: 4 })], total: 1 }, 'staff/action': {} }
  await press('Search / refresh members')
  await screen.findByText('1 member · Showing 1–1')
  await press('Apply member action')
  await answerQuestion('Apply this member action?', true)
  await screen.findByText('Member action saved.')
  // The reason keeps its trailing space and a permanent ban has null for until. Both attempts send
  // this same draft and differ in the revision alone, 3 and then 4.
  const draft = { id: 'ann', action: 'ban', reason: 'Spam ', role: 'member', until: null }
  expect(sent.filter(([operation]) => operation === 'staff/action').map(([, body]) => body)).toEqual([
    { ...draft, revision: 3 },
    { ...draft, revision: 4 },
  ])
  expect(screen.queryByRole('heading', { name: 'Manage Ann' })).toBeNull()
})

test('a slow first list doesn’t replace what was searched meanwhile', async () => {
  // The promise runs its callback at once, so arrive is the real resolver before anything can call
  // it. The empty function satisfies the compiler until then.
  let arrive = () => {}
  const first = new Promise<void>((done) => (arrive = done))
  const pages = [
    { members: [member({})], total: 31 },
    { members: [member({ id: 'ben', name: 'Ben' })], total: 1 },
  ]
  let asked = 0
  // Answers by order of asking, not by operation, so the answers set in openMembers go unused
  // here. The counter moves on before the wait, which lets the second request get Ben's page while
  // the first still hangs.
  vi.stubGlobal('fetch', async () => {
    const page = pages[asked]
    asked += 1
    if (page === pages[0]) await first
    return Response.json(page)
  })
  await openMembers('owner')
  await press('Search / refresh members')
  await screen.findByText('1 member · Showing 1–1')
  arrive()
  // Gives the late answer a turn to be read and rendered. Checking at once would pass even if
  // Ann's list were about to replace Ben's.
  await act(async () => new Promise((done) => setTimeout(done)))
  expect(screen.getByText('1 member · Showing 1–1')).toBeTruthy()
})

test('another member begins a new draft, after a question, and a ban lasts as long as the last one', async () => {
  await openMembers('admin')
  await press('Manage Ann')
  await userEvent.selectOptions(await screen.findByLabelText('Member action'), 'Ban account')
  await userEvent.selectOptions(screen.getByLabelText('Ban duration'), '30 days')
  await press('Manage Ben')
  // Declining keeps Ann's draft and her details, as the next line shows.
  await answerQuestion('Discard the unsaved moderation action and reason?', false)
  expect(screen.getByText('Ban Ann for 30 days.')).toBeTruthy()
  await press('Manage Ben')
  await answerQuestion('Discard the unsaved moderation action and reason?', true)
  await screen.findByText('Issue a warning to Ben.')
  expect(screen.queryByText(/^Unsaved moderation action/)).toBeNull()
  await userEvent.selectOptions(screen.getByLabelText('Member action'), 'Ban account')
  // No duration was chosen for Ben. The 30 days come from Ann's draft, although that draft was
  // discarded.
  expect(screen.getByText('Ban Ben for 30 days.')).toBeTruthy()
})

test('reports stand together by profile, and only a reason hides one', async () => {
  const report = { name: 'Rudy', handle: 'rudy', community_hidden: false, reporter: 'Ann', created_at: 1 }
  const other = { ...report, id: 'c', reason: 'Rude', handle: 'mo', name: 'Mo', community_hidden: true }
  // Rudy's two reports have Mo's between them, so grouping has to go by handle and not by
  // neighbours.
  const reports = [{ ...report, id: 'a', reason: 'Spam' }, other, { ...report, id: 'b', reason: 'Insults' }]
  answers = { 'staff/community-reports': { reports } }
  await open(<CommunityReportsPanel />)
  // One link for each profile, in the order of their first reports. The surrounding list item
  // gives access to the buttons of that profile alone.
  const [rudy, mo] = (await screen.findAllByRole('link')).map((link) => within(link.closest('li') ?? link))
  expect(rudy?.getByText(/2 reports$/)).toBeTruthy()
  expect(mo?.getByText(/1 report · hidden/)).toBeTruthy()
  // Showing a profile again needs a reason as well; dismissing, further down, does not.
  expect(mo?.getByRole('button', { name: 'Show profile again' })).toHaveProperty('disabled', true)
  const hide = rudy?.getByRole('button', { name: 'Hide profile' }) as HTMLButtonElement
  expect(hide.disabled).toBe(true)
  await userEvent.type(rudy?.getByRole('textbox') as HTMLElement, 'Seen')
  await userEvent.click(hide)
  const dismiss = mo?.getByRole('button', { name: 'Dismiss reports' }) as HTMLButtonElement
  await waitFor(() => expect(dismiss.disabled).toBe(false))
  // The reason was for that alone.
  expect(hide.disabled).toBe(true)
  await userEvent.click(dismiss)
  expect(sent).toEqual([
    ['staff/community-action', { handle: 'rudy', action: 'hide', reason: 'Seen', read_until: 1 }],
    ['staff/community-action', { handle: 'mo', action: 'dismiss', reason: '', read_until: 1 }],
  ])
})

const stats = { accounts: 1200, sharedCampaigns: 0, savedMemberships: 0, cloudBackups: 0, characterProfiles: 0 }
/**
 * The two revisions differ on purpose of the check below: sending 5 with the announcement or 2
 * with the link would show in sent.
 */
const settings = { title: '', message: '', published: 0, revision: 2, donation_url: '', donation_revision: 5 }

test('the owner’s drafts stay until they are saved or given up', async () => {
  answers = { owner: { settings, stats }, 'owner/announcement': { revision: 3 } }
  await open(<OwnerControls />)
  await userEvent.type(await screen.findByLabelText('Announcement title'), ' News')
  // A title without a message isn't enough to publish.
  expect(screen.getByRole('button', { name: 'Publish announcement' })).toHaveProperty('disabled', true)
  await userEvent.type(screen.getByLabelText('Announcement message'), 'Soon')
  await press('Reload owner panel')
  await answerQuestion('Discard unsaved owner announcement or donation link changes?', false)
  await press('Publish announcement')
  await screen.findByText('Announcement published on the homepage.')
  // The leading space was sent, as the list at the end shows, but the field now holds the trimmed
  // title.
  expect(screen.getByLabelText('Announcement title')).toHaveProperty('value', 'News')

  answers['owner/donations'] = new Error('Changed elsewhere.')
  await userEvent.type(screen.getByLabelText('Donation page URL'), 'https://give.example')
  await press('Save donation link')
  await screen.findByText('Changed elsewhere.')
  // A refused link stays in the field, so the owner can try again without typing it anew.
  expect(screen.getByLabelText('Donation page URL')).toHaveProperty('value', 'https://give.example')
  expect(sent).toEqual([
    ['owner/announcement', { title: ' News', message: 'Soon', published: true, revision: 2 }],
    ['owner/donations', { donationUrl: 'https://give.example', revision: 5 }],
  ])
})

test('the totals that the server counts are shown, and none of them when one is wrong', async () => {
  const snapshot = { version: 1, scope: 'current-shared-campaigns', asOf: 1, sharedCampaigns: 2 }
  // 1234 copper is shown as 12 gp, 3 sp, 4 cp: a hundred copper to the gold piece and ten to the
  // silver.
  const metrics = { ...noTotals, spentCopper: 1234 }
  answers = { owner: { settings, stats }, 'owner/analytics': { ...snapshot, metrics } }
  await open(<OwnerControls />)
  await press('Open game analytics')
  const spent = await screen.findByText('Purchase and outgoing payment spending')
  expect(spent.nextElementSibling?.textContent).toBe('12 gp, 3 sp, 4 cp')
  // Half a session can't be counted. One wrong number makes the panel drop the whole snapshot, the
  // sound figures included.
  answers['owner/analytics'] = { ...snapshot, metrics: { ...metrics, sessions: 1.5 } }
  await press('Refresh game analytics')
  await screen.findByText(/^Game analytics is unavailable\. This analytics snapshot contains/)
  expect(screen.queryByText('Purchases')).toBeNull()
})
