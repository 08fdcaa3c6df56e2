/*
 * Runs the profile editor against a faked account service. One test follows a chosen photo to the
 * picture on the page, the other follows a draft through a refused save, a successful one and one
 * more. The requests collected on the way show which revision each save was based on.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test, vi } from 'vitest'
import { drawPictures } from '#platform/testing/draw-pictures.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { draftSubjects } from '#shell/drafts/open-drafts.ts'
import { openPanel } from '../testing/open-panel.tsx'
import { MemberProfileEditor } from './member-profile-editor.tsx'

/**
 * Its revision, 3, is what the first save has to send.
 */
const profile = {
  name: 'Noor',
  introduction: '',
  portrait: '',
  contact_email: '',
  share_contact: false,
  email_opt_in: false,
  member_since: 1,
  last_online: null,
  revision: 3,
}
beforeEach(() => localStorage.clear())

test('a photo as phones take them becomes a small picture', async () => {
  drawPictures()
  await openPanel(<MemberProfileEditor profile={profile} onSaved={vi.fn()} />, () => ({}))
  fireEvent.change(screen.getByLabelText('Profile picture', { selector: 'input' }), {
    target: { files: [new File([new Uint8Array(4_000_000)], 'me.jpg', { type: 'image/jpeg' })] },
  })
  const picture = await screen.findByAltText('Your profile')
  // Four million bytes went in; at most 100 characters of picture data may come out.
  expect(picture.getAttribute('src')).toMatch(/^data:image\/webp;base64,A{1,100}$/)
})

test('what is changed stays a draft until it is saved, and survives a refusal', async () => {
  // Read anew at each request, so emptying it later lets the same mounted editor succeed.
  let refusal = 'Your profile was changed on another device.'
  const onSaved = vi.fn(async () => undefined)
  const asked = await openPanel(<MemberProfileEditor profile={profile} onSaved={onSaved} />, ({ body }) => {
    if (refusal) throw new Error(refusal)
    return { ...body, revision: 4 }
  })
  const box = screen.getByRole('checkbox', { name: /^Show my messaging email/ })
  await userEvent.click(box)
  expect(draftSubjects()).toHaveLength(1)
  await unhurried()
  await userEvent.click(box)
  // Ticking the box twice brings back the stored value, and with it the draft disappears.
  expect(draftSubjects()).toHaveLength(0)

  const name = screen.getByRole('textbox', { name: 'Display name' })
  await userEvent.type(name, ' the Brave')
  const save = () => userEvent.click(screen.getByRole('button', { name: 'Save member profile' }))
  await save()
  await screen.findByText(refusal)
  // After a refusal the typed name and its draft remain, and the page isn't asked to read the
  // account again.
  expect([name, draftSubjects().length, onSaved.mock.calls.length]).toEqual([
    expect.objectContaining({ value: 'Noor the Brave' }),
    1,
    0,
  ])
  refusal = ''
  await save()
  await screen.findByText('Profile saved.')
  await waitFor(() => expect(draftSubjects()).toHaveLength(0))
  await save()
  // The refused save and its retry both send 3. The third sends 4, which can only come from the
  // service's answer, as the profile passed in still says 3.
  expect(asked.map(({ body }) => body['revision'])).toEqual([3, 3, 4])
})
