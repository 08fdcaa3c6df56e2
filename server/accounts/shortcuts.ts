/*
 * Keeps one row of shortcuts for each user and role, guarded by a revision number. Whoever reads
 * gets the revision with the items and hands the same number back to save, so a save based on an
 * outdated reading is refused instead of overwriting newer items.
 */
import type { Kysely } from 'kysely'
import { shortcutsInput } from '#contract/accounts/account-inputs.ts'
import type { DeskShortcuts } from '#contract/accounts/account-operations.ts'
import type { z } from '#model/base/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import type { Schema } from '../database/schema.ts'

export async function readShortcuts(db: Kysely<Schema>, userId: string, role: string): Promise<DeskShortcuts> {
  const saved = await db
    .selectFrom('deskShortcuts')
    .select(['items', 'revision'])
    .where('userId', '=', userId)
    .where('role', '=', role)
    .executeTakeFirst()
  // No row reads as revision 0; a first save that hands back 0 inserts revision 1.
  if (!saved) return { items: [], revision: 0 }
  return { items: shortcutsInput.shape.items.parse(JSON.parse(saved.items)), revision: saved.revision }
}

export async function saveShortcuts(
  db: Kysely<Schema>,
  userId: string,
  { role, revision, items }: z.output<typeof shortcutsInput>,
): Promise<DeskShortcuts> {
  const row = { items: JSON.stringify(items), revision: revision + 1 }
  // Check and write are one statement: of two saves that both read revision 4, the first stores 5,
  // and the second finds no row at 4 and gets nothing returned.
  const saved = await db
    .insertInto('deskShortcuts')
    .values({ userId, role, ...row })
    .onConflict((conflict) =>
      conflict.columns(['userId', 'role']).doUpdateSet(row).where('deskShortcuts.revision', '=', revision),
    )
    .returning('revision')
    .executeTakeFirst()
  if (!saved)
    throw new HttpRefusal(409, 'Your shortcuts were changed on another device. Reload them; nothing was saved.')
  return { items, revision: saved.revision }
}
