/*
 * Makes the account with the given email address the site's owner.
 */
import { nameOwner } from '../accounts/administration.ts'
import { onDatabase } from './on-database.ts'

await onDatabase('node server/commands/name-owner.ts EMAIL', async (db, email) => {
  await nameOwner(db, email)
  return `${email} owns this site now.`
})
