import { useCallback, useState } from 'react'

/**
 * One command id for one intention: pressing twice sends the same id, which counts once. Other inputs are another
 * intention; after a success, `renew` starts the next one with the same inputs.
 */
export function useCommandId(inputs = ''): { commandId: string; renew: () => void } {
  const [kept, setKept] = useState(() => ({ inputs, commandId: crypto.randomUUID() }))
  let current = kept
  if (kept.inputs !== inputs) {
    current = { inputs, commandId: crypto.randomUUID() }
    setKept(current)
  }
  const renew = useCallback(() => setKept((last) => ({ ...last, commandId: crypto.randomUUID() })), [])
  return { commandId: current.commandId, renew }
}
