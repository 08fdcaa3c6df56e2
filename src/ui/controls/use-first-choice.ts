import { useState } from 'react'

/**
 * What a form is about: at first what its list begins with, and from then on that. Somebody else may take it away while
 * the form is open. Then the form still means it and is refused, where the next in the list would go unseen.
 * `choose('')` begins anew.
 */
export function useFirstChoice<Value extends string>(
  first: Value | undefined,
): readonly [chosen: Value | '', choose: (value: Value | '') => void] {
  const [kept, choose] = useState<Value | ''>('')
  const chosen = kept || (first ?? '')
  if (chosen !== kept) choose(chosen)
  return [chosen, choose]
}
