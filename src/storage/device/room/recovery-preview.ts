import { findById } from '#model/base/index-of-id.ts'
import { commandDefinition, commandSchema } from '#model/engine/vocabulary.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'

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
    commands: commands.map((command) => describeRecoveryCommand(command)),
  }
}

/**
 * Says in a line what an action would have done. It has the ids of what it was about, since the campaign may not be on
 * this device; where it is, the tables give the names.
 */
export function describeRecoveryCommand(value: unknown, tables: readonly CampaignTable[] = []): string {
  const { success, data: command } = commandSchema.safeParse(value)
  if (!success) return 'Unreadable action · original recovery retained'
  const described = commandDefinition(command)?.describe(command) ?? ''
  // Whoever is told beside the campaign has the text itself, there or with the line.
  const line = tables.length > 0 ? described.replace(/ · \w+ kept in recovery export/, '') : described
  const { kind: _, ...named } = command
  const told = Object.entries(named).reduce<string>((text, [key, id]) => {
    if (typeof id !== 'string' || id === '') return text
    const name = nameIn(tables, id)
    if (name) return text.includes(id) ? text.replaceAll(id, name) : `${text} · ${name}`
    // It is gone from the campaign, or has no name there.
    return tables.length > 0 && /id$|^to$/i.test(key)
      ? text
          .split(' · ')
          .filter((part) => !part.endsWith(` ${id}`))
          .join(' · ')
      : text
  }, line)
  // What is gone from the campaign by now still has the name that its user saw.
  const { expect, before } = command as { expect?: unknown; before?: unknown }
  const seen: unknown = Object(expect).name ?? Object(before).name
  return typeof seen !== 'string' || told.includes(seen) ? told : `${told} · ${seen}`
}

function nameIn(tables: readonly CampaignTable[], id: string): string | undefined {
  const records = tables.flatMap(({ purses, holdings, stock, shops, listings, loans, journal }) => [
    purses,
    holdings,
    stock,
    shops,
    listings,
    journal.market?.locations ?? [],
    journal.tradeEconomy?.commodities ?? [],
    journal.factions ?? [],
    journal.shopLists?.lists ?? [],
    [...journal.requests, ...loans].map(({ id, note }) => ({ id, name: note })),
  ])
  for (const list of records) {
    const found = findById<{ id: string; name: string }>(list, id)
    if (found) return found.name
  }
  return undefined
}
