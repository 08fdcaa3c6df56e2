import { Refusal } from '#model/base/refusal.ts'
import { SettingFault } from './settings.ts'

/** What to do about a file or database that can't be used, by the code of its error. Those of five letters are PostgreSQL's. */
const advice: readonly (readonly [RegExp, string])[] = [
  [
    /^(?:EACCES|EPERM|EROFS|SQLITE_(?:READONLY|CANTOPEN).*)$/,
    'Use the user whom it belongs to, give it to this one with chown -R, or set DATA_DIR to a folder where this one may write.',
  ],
  [
    /^(?:ECONN\w+|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|EHOSTUNREACH|ENETUNREACH|28000|28P01|3D000|57P0\d)$/,
    'See that the database runs, and that DATABASE_URL is right.',
  ],
  [
    /^42501$/,
    'Make the user in DATABASE_URL the owner of its database and of every table in it. A backup is restored as that user, with pg_restore --no-owner.',
  ],
  [
    /^(?:\w*SELF_SIGNED_CERT\w*|UNABLE_TO_(?:GET_ISSUER|VERIFY)_\w+)$/,
    'To trust the certificate of your database, add sslrootcert= to DATABASE_URL, with the file of the authority that signed it.',
  ],
  [/^53300$/, 'Let PostgreSQL take more connections, with max_connections.'],
  [
    /^SQLITE_(?:BUSY|PROTOCOL|IOERR_(?:LOCK|SHM)).*$/,
    'End the program that holds it, or, if it is on a network drive, set DATA_DIR to a folder on a disk of this machine.',
  ],
  [/^(?:ENOSPC|SQLITE_FULL|53100)$/, 'Make room on its disk.'],
  [/^SQLITE_(?:CORRUPT|NOTADB).*$/, 'Restore a backup.'],
]

/** What whoever runs the server can do about an error; nothing where it is a fault of ours. */
export function adviceOn(error: unknown): string | undefined {
  const code = error instanceof Error && 'code' in error ? String(error.code) : ''
  return advice.find(([codes]) => codes.test(code))?.[1]
}

/**
 * What the person at the terminal is told of a fault that they can mend. A file or database that can't be opened has a
 * code; any other error is a fault of ours, which has no sentence and shows its place.
 */
export function faultSentence(error: unknown): string | undefined {
  if (error instanceof SettingFault || error instanceof Refusal) return error.message
  if (!(error instanceof Error && 'code' in error) || String(error.code).startsWith('ERR_')) return undefined
  const what = `Coinreckoner could not open its data: ${error.message || String(error.code)}.`
  const folder = 'path' in error && 'Set DATA_DIR to a folder that can be there.'
  return [what, adviceOn(error) ?? folder].filter(Boolean).join(' ')
}
