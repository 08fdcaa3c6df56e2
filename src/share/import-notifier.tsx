import { useEffect, useRef } from 'react'
import { toast } from '#platform/toasts.ts'
import type { ImportStatus } from '#contract/accounts/sheets.ts'
import { useOwnImports } from '#ledger/sheets/use-own-imports.ts'

const answers: Partial<Record<ImportStatus, (name: string) => string>> = {
  approved: (name) => `The DM approved your character: ${name} plays in this campaign now.`,
  denied: (name) => `The DM denied the import of ${name}.`,
}

interface ImportNotifierProps {
  code: string
  /** How many requests the player was known to have there before any was read. */
  asked: number
}

/** Tells a player on whatever screen what the DM answered. */
export function ImportNotifier({ code, asked }: ImportNotifierProps) {
  const { requests, isRead } = useOwnImports(code)
  const told = useRef<Set<string>>(undefined)
  useEffect(() => {
    if (!isRead) return
    const answered = requests.filter(({ status }) => status !== 'pending')
    // What was answered before is no news, unless it was waiting a moment ago: the latest stand first.
    const early = Math.max(0, asked - (requests.length - answered.length))
    told.current ??= new Set(answered.slice(early).map(({ id }) => id))
    // A request that took another's place may never have been seen waiting.
    for (const { id, status, body } of answered)
      if (!told.current.has(id) && answers[status]) toast(answers[status](body.name), { duration: 20_000 })
    told.current = new Set(answered.map(({ id }) => id))
  }, [requests, isRead, asked])
  return null
}
