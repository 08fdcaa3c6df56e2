/*
 * Checks that leaving waits for a running save, asks about a draft only when it is still there
 * afterwards, and takes the question back once the draft is released.
 */
import { expect, test } from 'vitest'
import { getDialog, settleDialog } from '#platform/dialogs.ts'
import { noteSave } from '#platform/saves.ts'
import { mayGo, openDrafts, registerDraft } from './open-drafts.ts'

const soon = () => new Promise((done) => setTimeout(done, 50))

test('whoever leaves while a draft is being saved is asked about it only if that fails', async () => {
  const release = registerDraft({ subject: 'map' })
  void noteSave(soon()).then(release)
  expect([await mayGo(openDrafts()), getDialog()]).toEqual([true, null])

  // The rejected save never releases this draft, so `mayGo` has to ask about it.
  const finish = registerDraft({ subject: 'quest' })
  noteSave(soon().then(() => Promise.reject(new Error('Refused.')))).catch(() => {})
  const answer = mayGo(openDrafts())
  await expect.poll(() => getDialog()?.options.body).toContain('quest')
  settleDialog(getDialog()?.id ?? 0, false)
  expect(await answer).toBe(false)

  // A question that is open when it is saved after all goes by itself.
  const late = mayGo(openDrafts())
  await expect.poll(() => getDialog()?.options.body).toContain('quest')
  finish()
  // Registered in the same tick as the release, the new draft is there before the delayed check
  // runs, so the question stays open.
  const finishAnew = registerDraft({ subject: 'quest' })
  await soon()
  expect(getDialog()).not.toBeNull()
  finishAnew()
  expect([await late, getDialog()]).toEqual([true, null])
})
