import { useEffect, useRef } from 'react'
import { toast } from 'sonner'
import type { ImportStatus } from '#contract/accounts/sheets.ts'
import { useOwnImports } from '#ledger/sheets/use-own-imports.ts'

const answers: Partial<Record<ImportStatus, string>> = {
  approved: 'plays in this campaign now',
  denied: 'wasn’t let into the campaign',
}

/** Tells a player on whatever screen what the DM answered. */
export function ImportNotifier({ code }: { code: string }) {
  const { requests } = useOwnImports(code)
  const asked = useRef(new Set<string>())
  useEffect(() => {
    for (const { id: shown, status, body } of requests) {
      // What waits has the character's revision behind its id.
      const [id = ''] = shown.split('.')
      if (status === 'pending') asked.current.add(id)
      else if (asked.current.delete(id) && answers[status])
        toast(`${body.name} ${answers[status]}`, { description: `The DM ${status} your request.`, duration: 20_000 })
    }
  }, [requests])
  return null
}
