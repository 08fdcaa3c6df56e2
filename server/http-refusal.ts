import { Open5eError } from '#contract/open-rules/open5e.ts'
import { Refusal } from '#model/base/refusal.ts'
import { reportFault } from './report-fault.ts'

/** A refusal whose status tells the client something more than that it was refused. */
export class HttpRefusal extends Refusal {
  readonly status: 400 | 401 | 403 | 404 | 409 | 413 | 429 | 500

  constructor(status: HttpRefusal['status'], sentence: string) {
    super(sentence)
    this.status = status
  }
}

/** What the owner of a restricted account hears after the right password: what their device has is still theirs to save. */
export class RestrictedAccount extends Refusal {
  readonly accountId: string

  constructor(sentence: string, accountId: string) {
    super(sentence)
    this.accountId = accountId
  }
}

export function statusOf(refusal: Refusal): HttpRefusal['status'] | Open5eError['status'] | 400 {
  return refusal instanceof HttpRefusal || refusal instanceof Open5eError ? refusal.status : 400
}

/**
 * What a caller hears of an error: a refusal's own sentence. Any other error is a fault of ours, told in the log without
 * what the request carried.
 */
export function refusalOf(error: unknown, what: string): Refusal {
  if (error instanceof Refusal) return error
  reportFault(what, error)
  return new HttpRefusal(500, 'The server could not do this. Try again in a moment.')
}

/** Clients try once more by themselves. */
export function refuseBusy(): never {
  throw new HttpRefusal(409, 'The campaign is busy. Try again in a moment.')
}
