import { Refusal } from '#model/base/refusal.ts'
import { AccountError } from './account-request.ts'

/** Whether a request that failed was answered. One whose answer is lost may have been done all the same. */
export function isAnswered(error: unknown): boolean {
  return error instanceof AccountError ? error.status < 500 : error instanceof Refusal
}
