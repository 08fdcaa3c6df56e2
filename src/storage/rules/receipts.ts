import { refuse } from '#model/base/refusal.ts'

/** That a command's id was applied, and what it was: the same press never counts twice. */
export interface CommandReceipt {
  id: string
  hash: string
  at: number
}

const keptReceipts = 1000

export function readReceipts(record: unknown): CommandReceipt[] {
  const receipts = typeof record === 'object' && record !== null && 'receipts' in record ? record.receipts : undefined
  return Array.isArray(receipts) ? receipts.filter(isReceipt) : []
}

function isReceipt(value: unknown): value is CommandReceipt {
  const { id, hash, at } = (value ?? {}) as Partial<Record<keyof CommandReceipt, unknown>>
  return typeof id === 'string' && typeof hash === 'string' && typeof at === 'number'
}

/** The receipts with this one added, or nothing when the command was applied before. */
export function withReceipt(receipts: CommandReceipt[], receipt: CommandReceipt): CommandReceipt[] | undefined {
  const earlier = receipts.find(({ id }) => id === receipt.id)
  if (!earlier) return [...receipts, receipt].slice(-keptReceipts)
  if (earlier.hash === receipt.hash) return undefined
  return refuse('This action ID was already used for a different action. Refresh before retrying.')
}
