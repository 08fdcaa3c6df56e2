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
  const { requests, isRead } = useOwnImports(code)
  const told = useRef<Set<string>>(undefined)
  useEffect(() => {
    if (!isRead) return
    const answered = requests.filter(({ status }) => status !== 'pending')
    // What was answered before is no news. A request that took another's place may never have been seen waiting.
    for (const { id, status, body } of answered)
      if (told.current?.has(id) === false && answers[status]) toast(answers[status](body.name), { duration: 20_000 })
    told.current = new Set(answered.map(({ id }) => id))
  }, [requests, isRead])
  return null
}
