import { useCallback, useState } from 'react'
import { flushSync } from 'react-dom'
import { randomId } from '#contract/cryptography.ts'

/**
 * One command id for one intention: pressing twice sends the same id, which counts once. Other inputs are another
 * intention; after a success, `renew` starts the next one with the same inputs.
 */
export function useCommandId(inputs = ''): { commandId: string; renew: () => void } {
  const [kept, setKept] = useState(() => ({ inputs, commandId: randomId() }))
  let current = kept
  if (kept.inputs !== inputs) {
    current = { inputs, commandId: randomId() }
    setKept(current)
  }
  // At once: a press before the next drawing would send the old id, and be told as done though it counts no more.
  const renew = useCallback(() => flushSync(() => setKept((last) => ({ ...last, commandId: randomId() }))), [])
  return { commandId: current.commandId, renew }
}
