import { notesElsewhere } from '#contract/rooms/room-answers.ts'
import { askConfirm } from '#platform/dialogs.ts'

/** Asks a room for what may bring private notes along. Where another DM led their room, only their player decides that. */
export async function askForNotes<Answer>(ask: (notes: 'ask' | 'bring' | 'leave') => Promise<Answer>): Promise<Answer> {
  try {
    return await ask('ask')
  } catch (error) {
    if (!(error instanceof Error) || error.message !== notesElsewhere) throw error
    const areWanted = await askConfirm({
      title: 'Bring your private notes along?',
      body: 'You wrote them in another DM’s room. Bring them only if you trust this DM with them: whoever leads a room can let others into your seat. You’ll only be asked now.',
      confirmLabel: 'Bring them along',
      cancelLabel: 'Leave them there',
    })
    return ask(areWanted ? 'bring' : 'leave')
  }
}
