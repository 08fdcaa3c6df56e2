import { Refusal } from '#model/base/refusal.ts'
import { SettingFault } from './settings.ts'

const forbidden = /^(?:EACCES|EPERM|EROFS|SQLITE_(?:READONLY|CANTOPEN).*)$/
/** The last three are PostgreSQL's own: a wrong user or password, and a database that isn't there. */
const unreachable = /^(?:ECONN\w+|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|EHOSTUNREACH|ENETUNREACH|28000|28P01|3D000)$/

/**
 * What the person at the terminal is told of a fault that they can mend. A file or database that can't be opened has a
 * code; any other error is a fault of ours, which has no sentence and shows its place.
 */
export function faultSentence(error: unknown): string | undefined {
  if (error instanceof SettingFault || error instanceof Refusal) return error.message
  if (!(error instanceof Error && 'code' in error) || String(error.code).startsWith('ERR_')) return undefined
  const code = String(error.code)
  const sentences = [`Coinreckoner could not open its data: ${error.message || code}.`]
  if (forbidden.test(code))
    sentences.push('Use the user whom it belongs to, or set DATA_DIR to a folder where this one may write.')
  if (unreachable.test(code)) sentences.push('See that the database runs, and that DATABASE_URL is right.')
  return sentences.join(' ')
}
