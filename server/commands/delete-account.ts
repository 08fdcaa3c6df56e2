/*
 * Deletes the account whose email address is the command's one argument, then confirms it.
 */
import { deleteAccount } from '../accounts/administration.ts'
import { onDatabase } from './on-database.ts'

await onDatabase('node server/commands/delete-account.ts EMAIL', async (db, email) => {
  await deleteAccount(db, email)
  return `The account of ${email} is deleted, with everything that belonged to it.`
})
