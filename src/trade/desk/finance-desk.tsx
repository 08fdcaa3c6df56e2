import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { DowntimeDesk } from './downtime-desk.tsx'
import { LoanDesk } from './loan-desk.tsx'
import { ScheduleDesk } from './schedule-desk.tsx'
import './desk.css'

const sections = { bank: LoanDesk, downtime: DowntimeDesk, settings: ScheduleDesk }

/** Where the DM keeps the campaign's money agreements, and lets its days pass; players have none. */
export function FinanceDesk({ section }: { section: keyof typeof sections }) {
  const { role } = useSeat()
  const table = useTable()
  const Section = sections[section]
  return role === 'dm' && table ? <Section table={table} /> : null
}
