import { sameCanonical } from '#model/base/canonical-json.ts'
import { parseOrRefuse } from '#model/base/refusal.ts'
import { askedFor } from '#model/commands/terms.ts'
import { type Command, commandSchema } from '#model/engine/vocabulary.ts'
import { splitJournalPatch } from '#model/rules/patch/diff-to-patch.ts'

/** Whether two commands ask for the same, whichever version of the application wrote them down. */
export function sameRoomCommand(a: Command, b: Command): boolean {
  const [first, second] = [a, b].map((command) => askedFor(parseOrRefuse(commandSchema, splitJournalPatch(command))))
  return sameCanonical(first, second)
}
