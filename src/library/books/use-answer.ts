import { useEffect, useState } from 'react'

/**
 * What is read about something: undefined until then, null where there is nothing or reading failed. The last answer
 * stays until the next one, and one that comes too late is dropped.
 */
export function useAnswer<About, Answer>(
  about: About,
  read: (about: About) => Promise<Answer>,
): Answer | null | undefined {
  const [answer, setAnswer] = useState<Answer | null>()
  useEffect(() => {
    let isWanted = true
    const show = (next: Answer | null) => {
      if (isWanted) setAnswer(next)
    }
    read(about).then(show, () => show(null))
    return () => {
      isWanted = false
    }
  }, [about, read])
  return answer
}
