import { newRecoveryKey } from '../accounts/administration.ts'
import { onDatabase } from './on-database.ts'

await onDatabase('node server/commands/new-recovery-key.ts EMAIL', async (db, email) => {
  const key = await newRecoveryKey(db, email)
  return `The new recovery key of ${email} is ${key}. It sets a new password under “Forgot your password?”, once.`
})
