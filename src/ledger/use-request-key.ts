import { useRef } from 'react'
import { randomId } from '#contract/cryptography.ts'

/**
 * Gives requests the keys by which the service knows a repeated one, whose first answer may have been lost: the same
 * content keeps its key until it is `settled`, also when it was refused.
 */
export function useRequestKey() {
  const last = useRef({ content: '', requestKey: '' })
  return {
    keyFor: (request: object) => {
      const content = JSON.stringify(request)
      if (last.current.content !== content) last.current = { content, requestKey: randomId() }
      return last.current.requestKey
    },
    settled: () => {
      last.current = { content: '', requestKey: '' }
    },
  }
}
