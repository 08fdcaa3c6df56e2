import { journalNote } from './journal-note.ts'
import { message } from './message.ts'

/** What people write to each other and into the campaign's journal. */
export const journalCommands = [journalNote, message] as const
