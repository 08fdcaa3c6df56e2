import { journalNote } from './journal-note.ts'
import { sessionLinesClear, shareClear } from './make-room.ts'
import { message } from './message.ts'

/** What people write to each other and into the campaign's journal. */
export const journalCommands = [journalNote, message, shareClear, sessionLinesClear] as const
