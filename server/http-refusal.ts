import { Refusal } from '#model/base/refusal.ts'

/** A refusal whose status tells the client something more than that it was refused. */
export class HttpRefusal extends Refusal {
  readonly status: 401 | 403 | 404 | 409 | 413 | 429

  constructor(status: HttpRefusal['status'], sentence: string) {
    super(sentence)
    this.status = status
  }
}

export function statusOf(refusal: Refusal): HttpRefusal['status'] | 400 {
  return refusal instanceof HttpRefusal ? refusal.status : 400
}
