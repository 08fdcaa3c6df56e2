import { commandDefinition, commandSchema } from '#model/engine/vocabulary.ts'

/** What somebody is shown of unsent work before deciding what becomes of it. */
export interface RecoveryPreview {
  seat: string
  capturedAt: number | null
  /** A line for each action. */
  commands: readonly string[]
}

interface RecoveryRecord {
  seatId?: unknown
  exportedAt?: unknown
  commands: readonly unknown[]
}

export function recoveryPreview({ seatId, exportedAt, commands }: RecoveryRecord): RecoveryPreview {
  return {
    seat: typeof seatId === 'string' && seatId !== '' ? seatId : 'Unknown original seat',
    capturedAt: typeof exportedAt === 'number' && Number.isFinite(exportedAt) && exportedAt >= 0 ? exportedAt : null,
    commands: commands.map(describeRecoveryCommand),
  }
}

/** Says in a line what an action would have done. Names are left out: the campaign may not be on this device. */
export function describeRecoveryCommand(value: unknown): string {
  const { success, data: command } = commandSchema.safeParse(value)
  if (!success) return 'Unreadable action · original recovery retained'
  return commandDefinition(command)?.describe?.(command) ?? command.kind.replaceAll('-', ' ')
}
