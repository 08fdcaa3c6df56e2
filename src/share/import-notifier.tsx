import { useEffect, useRef } from 'react'
import { toast } from 'sonner'
import type { ImportStatus } from '#contract/accounts/sheets.ts'
import { useOwnImports } from '#ledger/sheets/use-own-imports.ts'

const answers: Partial<Record<ImportStatus, (name: string) => string>> = {
  approved: (name) => `The DM approved your character: ${name} plays in this campaign now.`,
  denied: (name) => `The DM denied the import of ${name}.`,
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
      else if (asked.current.delete(id) && answers[status]) toast(answers[status](body.name), { duration: 20_000 })
    }
  }, [requests])
  return null
}
