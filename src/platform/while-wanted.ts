/**
 * For effects: asks for something, and gives the way to leave. What is answered after that, or fails, concerns nobody any
 * more: another question took its place, or whoever asked is gone.
 */
export function whileWanted<Answer>(
  ask: (signal: AbortSignal) => Promise<Answer>,
  show: (answer: Answer) => void,
  fail?: (fault: unknown) => void,
): () => void {
  const asking = new AbortController()
  const { signal } = asking
  void ask(signal).then(
    (answer) => signal.aborted || show(answer),
    (fault: unknown) => {
      if (signal.aborted) return
      if (!fail) throw fault
      fail(fault)
    },
  )
  return () => asking.abort()
}
