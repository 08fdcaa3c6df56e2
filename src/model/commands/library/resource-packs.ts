/*
 * Adds packs to the campaign's resource library and takes them out again, with an event for the DM
 * alone. A pack is known by its ID together with its revision, so several revisions of one book
 * can stand side by side. Both commands build a new list from the table before the command and
 * leave the draft untouched if there is nothing to do.
 */
import { z } from '../../base/schema.ts'
import { resourceLibraryFingerprint } from '../../records/library/resource-library.ts'
import { resourcePackSchema } from '../../records/library/resource-pack.ts'
import { previewResourcePack } from '../../rules/resource-packs/preview-resource-pack.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'

/** The DM adds a book's entries to the campaign's library. */
export const resourcePackImport = defineCommand({
  kind: 'resource-pack-import',
  schema: z.strictObject({ before: z.string().max(30_000), pack: resourcePackSchema }),
  describe: () => 'Import a resource pack',
  terms: 'Resource packs changed elsewhere. Review a fresh preview.',
  run(context, { pack: source }) {
    const library = context.before.journal.resourceLibrary
    const { pack, status } = previewResourcePack(library, source)
    // The pack is already there, so a repeated import writes no second event.
    if (status === 'Reuse') return nothingChanged
    context.draft.journal.resourceLibrary = { packs: [...(library?.packs ?? []), pack] }
    context.writeEvent({ summary: `Resource pack imported: ${pack.title}`, dmOnly: true })
    // This is the fingerprint from before the import, since the sender's `before` was taken from
    // that state too.
    return resourceLibraryFingerprint(library)
  },
})

/** The DM makes room: an earlier revision, or a book that nobody needs any more. What was made out of it stays. */
export const resourcePackRemove = defineCommand({
  kind: 'resource-pack-remove',
  schema: z.strictObject({ packId: z.string().max(120), revision: z.string().max(64) }),
  describe: () => 'Remove a resource pack',
  run(context, { packId, revision }) {
    const packs = context.before.journal.resourceLibrary?.packs ?? []
    // With revisions 1 and 2 of a book in the library, removing 1 leaves 2 in place.
    const removed = packs.find((pack) => pack.id === packId && pack.revision === revision)
    if (!removed) return nothingChanged
    context.draft.journal.resourceLibrary = { packs: packs.filter((pack) => pack !== removed) }
    return context.writeEvent({
      summary: `Resource pack removed: ${removed.title} · ${removed.revision}`,
      dmOnly: true,
    })
  },
})
