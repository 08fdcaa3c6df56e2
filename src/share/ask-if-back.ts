import { askConfirm } from '#platform/dialogs.ts'
import { onePress } from '#platform/one-press.ts'
import { mayBeNamesake } from '#rooms/join-memory.ts'

/** A club's tablet sees more than one Alex: whether somebody may have a name that opens private notes there. */
export async function askIfBack(...[room, character, player]: Parameters<typeof mayBeNamesake>): Promise<boolean> {
  if (!mayBeNamesake(room, character, player)) return true
  const question = {
    title: `Are you the ${player} who played here before?`,
    body: 'Then the private notes of that time are yours again.',
    confirmLabel: 'Yes, that’s me',
    cancelLabel: 'Somebody else',
  }
  // A hasty second press would ask again, and count as “Somebody else”.
  return onePress(() => askConfirm(question))
}

export const namesakeText = 'Add a letter to your name, so that your private notes stay apart from theirs.'
