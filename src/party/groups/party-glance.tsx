/*
 * Sums up a split party for the DM in one line, with a chip for each group and a link to the full
 * list. It reads the shared table and seat itself, so it takes no props.
 */
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { awayCharacters, groupSummaries } from '#model/rules/party/group-summaries.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { GroupChip } from './group-marks.tsx'

/** Where the groups of a split party are, in a few words. */
export function PartyGlance() {
  const { role } = useSeat()
  const table = useTable()
  // Draws nothing for players, before there is a table, or while the party is whole.
  if (role !== 'dm' || !table || !isPartySplit(table)) return null
  const groups = groupSummaries(table, { role })
  const away = awayCharacters(table).length
  // Counts group members only. Groups of three and one with one character away read as 4
  // characters, and the absent one shows in the Away chip.
  const characters = groups.reduce((sum, { members }) => sum + members.length, 0)
  return (
    <section aria-label="Party groups" className="mb-8">
      <div className="section-head">
        <h2 className="heading">Party</h2>
        <p className="small hint">
          {countOf(characters, 'character')} · {countOf(groups.length, 'group')}
        </p>
        <TextLink href="/party?section=characters" className="ml-auto">
          See groups
        </TextLink>
      </div>
      <p className="flex flex-wrap gap-x-6 gap-y-2 py-2">
        {groups.map((group) => (
          <GroupChip key={group.id} {...group} text={`${group.name} · ${group.where} · ${group.members.length}`} />
        ))}
        {away > 0 && <GroupChip letter="–" colour="none" text={`Away · ${away}`} />}
      </p>
    </section>
  )
}
