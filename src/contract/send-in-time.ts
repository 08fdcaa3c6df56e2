/** Bytes a millisecond on the slowest line that we wait for: what is sent there takes its time, and arrives. */
const slowestUpload = 10

/**
 * Sends requests that always end: with the whole answer, or with an error as soon as nothing has moved for so many
 * milliseconds. A line that died unnoticed, as when a phone changes networks, says so itself after many minutes.
 */
export function sendWithin(patience: number): typeof fetch {
  return async (address, init) => {
    const line = new AbortController()
    const asked = init?.signal
    const giveUp = () => line.abort(asked?.reason)
    if (asked?.aborted) giveUp()
    asked?.addEventListener('abort', giveUp)
    const inTime = async <Step>(step: Promise<Step>, most = patience): Promise<Step> => {
      let timer: ReturnType<typeof setTimeout> | undefined
      const silence = new Promise<never>((_, fail) => {
        timer = setTimeout(() => {
          const tooLate = new DOMException('The server took too long to answer.', 'TimeoutError')
          fail(tooLate)
          line.abort(tooLate)
        }, most)
      })
      return Promise.race([step, silence]).finally(() => clearTimeout(timer))
    }
    const body = init?.body
    const sent = typeof body === 'string' ? body.length : body instanceof Blob ? body.size : 0
    const response = await inTime(fetch(address, { ...init, signal: line.signal }), patience + sent / slowestUpload)
    if (!response.body) return response
    const reader = response.body.getReader()
    const parts: Uint8Array<ArrayBuffer>[] = []
    for (;;) {
      const { done, value } = await inTime(reader.read())
      if (done) return new Response(new Blob(parts), response)
      parts.push(value)
    }
  }
}

export const sendInTime = sendWithin(15_000)
