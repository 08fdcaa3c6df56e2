/*
 * Plays a service that counts revisions and whose first answer gets lost after it has saved.
 */
import { expect, test } from 'vitest'
import { AccountError } from '#rooms/account-service/account-request.ts'
import { revisedSave } from './repeated-requests.ts'

interface Note {
  text: string
  revision: number
}

test('what is written after a lost answer is saved, and a real conflict is still told', async () => {
  let kept: Note = { text: '', revision: 0 }
  let lost: Error | undefined = new AccountError('The gateway waited too long.', 504)
  const save = revisedSave(async (note: Note) => {
    // A repeat with the same text passes despite its old revision, as the service answers it
    // again.
    if (note.revision === kept.revision) kept = { ...note, revision: kept.revision + 1 }
    else if (note.text !== kept.text) throw new AccountError('Changed elsewhere.', 409)
    if (lost) throw lost
    return kept
  })
  await expect(save({ text: 'One', revision: 0 })).rejects.toThrow('waited too long')
  lost = undefined
  // One goes out again and returns revision 1; the new text is then sent with 1 and becomes 2.
  expect(await save({ text: 'One and two', revision: 0 })).toEqual({ text: 'One and two', revision: 2 })

  kept = { text: 'Theirs', revision: 3 }
  for (let time = 0; time < 2; time += 1)
    await expect(save({ text: 'Mine', revision: 2 })).rejects.toThrow('Changed elsewhere.')
})
