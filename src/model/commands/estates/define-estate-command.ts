import { findById } from '../../base/index-of-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { z } from '../../base/schema.ts'
import type { TableDraft } from '../../records/campaign-table.ts'
import {
  emptyPropertyOperations,
  type PropertyOperationsState,
  readPropertyOperations,
} from '../../records/estates/property-operations.ts'
import { emptyFinance } from '../../records/finance/finance-state.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { Journal } from '../../records/journal/journal.ts'
import { draftGoods, type EstateWork } from '../../rules/estates/estate-work.ts'
import { canAccessPropertyStorage } from '../../rules/estates/storage-access.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, type Sent, type WrittenCommand } from '../define-command.ts'

/** A command at work on properties. */
export interface EstateCommandWork extends EstateWork {
  readonly context: CommandContext
  readonly draft: TableDraft
  /** The section as it was. Search and compare here; write to `operations`. */
  readonly stored: PropertyOperationsState
}

interface EstateCommand<
  Kind extends string,
  Shape extends z.core.$ZodLooseShape,
  Config extends z.core.$ZodObjectConfig,
> extends WrittenCommand<Kind, Shape, Config> {
  /** The property that the campaign's history files it under: only those whom its doors are open to read of it. */
  propertyOf?: (command: NoInfer<Sent<Kind, Shape, Config>>, journal: Journal) => string | undefined
  /** `false`: it writes what it did itself. */
  event?: 'request' | false
  run: (work: EstateCommandWork, command: NoInfer<Sent<Kind, Shape, Config>>) => unknown
}

/** A command about how properties are run: prepared days build on all of that, so it waits for them. */
export function defineEstateCommand<
  const Kind extends string,
  Shape extends z.core.$ZodLooseShape,
  Config extends z.core.$ZodObjectConfig,
>({ propertyOf, event, run, ...traits }: EstateCommand<Kind, Shape, Config>) {
  return defineCommand({
    onlyDm,
    ...traits,
    run(context, command) {
      context.assertNoDaysPrepared('Cancel or apply the pending downtime preview before changing property operations.')
      const outcome = run(estateWork(context), command)
      if (event === false) return outcome
      const propertyId = propertyOf?.(command, context.before.journal)
      context.writeEvent({
        id: context.run.command.id,
        kind: event ?? 'management',
        ...(propertyId !== undefined && { propertyId }),
        summary: `Property operation recorded: ${traits.kind.replace('estate-', '').replaceAll('-', ' ')}.`,
      })
      return outcome
    },
  })
}

/** What a command needs to change how properties are run. */
export function estateWork(context: CommandContext): EstateCommandWork {
  const { before, draft, now } = context
  draft.journal.finance ??= emptyFinance()
  draft.journal.propertyOperations ??= emptyPropertyOperations()
  const { day } = draft.journal.finance
  const operations = draft.journal.propertyOperations
  const goods = { ...draftGoods(draft), find: (holdingId: string) => context.find('holdings', holdingId) }
  const stored = readPropertyOperations(before.journal.propertyOperations)
  return { context, table: before, stored, draft, operations, goods, day, at: now }
}

const onlyDm = 'Only the DM can approve property rules and agreements.'

export function assertMayRule({ context }: EstateCommandWork): void {
  context.assertDm(onlyDm)
}

export function assertOwnAccount({ context }: EstateCommandWork, purseId: string): void {
  must(context.owns(purseId) && findById(context.before.purses, purseId), 'Choose your assigned character.')
}

export function existingProperty({ context }: EstateCommandWork, propertyId: string): Holding {
  const property = context.find('holdings', propertyId)
  return property?.kind === 'property' && property.quantity > 0 ? property : refuse('This property no longer exists.')
}

/** Whether a property's doors are open to whoever acts. Of others, a player isn't told what goes on there. */
export function isOpenProperty({ table, stored, context }: EstateCommandWork, propertyId: string): boolean {
  return canAccessPropertyStorage(table, stored, propertyId, context.actor)
}

export function usableProperty(work: EstateCommandWork, propertyId: string): Holding {
  must(isOpenProperty(work, propertyId), 'You do not have permission to use this property.')
  return existingProperty(work, propertyId)
}

/** Puts a record where it stood before, or at the end of its list. */
export function replaceRecord<T>(list: T[], record: T, isSame: (known: T) => boolean): void {
  const index = list.findIndex(isSame)
  list[index < 0 ? list.length : index] = record
}

export function putRecord<T extends { id: string }>(list: T[], record: T): void {
  replaceRecord(list, record, ({ id }) => id === record.id)
}
