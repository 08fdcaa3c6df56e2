import { askConfirm } from '#platform/dialogs.ts'
import { mayBeNamesake } from '#rooms/join-memory.ts'

/** A club's tablet sees more than one Alex: whether somebody may have a name that opens private notes there. */
export async function askIfBack(...[room, character, player]: Parameters<typeof mayBeNamesake>): Promise<boolean> {
  if (!mayBeNamesake(room, character, player)) return true
  return askConfirm({
    title: `Are you the ${player} who played here before?`,
    body: 'Then the private notes of that time are yours again.',
    confirmLabel: 'Yes, that’s me',
    cancelLabel: 'Somebody else',
  })
}

export const namesakeText = 'Add a letter to your name, so that your private notes stay apart from theirs.'
