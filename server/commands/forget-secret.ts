/*
 * Makes the database forget its shared secret, but only when the argument is exactly YES; anything
 * else is refused before the secret is touched.
 */
import { must } from '#model/base/refusal.ts'
import { forgetSharedSecret } from '../secret.ts'
import { onDatabase } from './on-database.ts'

await onDatabase('node server/commands/forget-secret.ts YES', async (db, answer) => {
  must(answer === 'YES', 'Nothing was changed. Write YES behind the command to forget the secret for good.')
  await forgetSharedSecret(db)
  return 'The next server that starts gives this database its own secret. Everybody has to sign in and to join again.'
})
