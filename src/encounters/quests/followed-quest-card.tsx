/*
 * Sums up a followed quest in at most two objectives, the last settled and the next open one, with
 * a button to open it and a link to the map. The link is a component of its own that decides for
 * itself whether to appear, so other quest views can use it without a check.
 */
import { Map as MapIcon } from 'lucide-react'
import { useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Quest } from '#model/records/quests/quest.ts'
import { nextOpenObjective } from '#model/rules/quests/quest-lists.ts'
import { questMapLink } from '#model/rules/quests/quest-map.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { QuestStep } from './quest-sheet.tsx'
import { FollowingBadge } from './quest-views.tsx'

interface FollowedQuestCardProps {
  table: CampaignTable
  quest: Quest
  open: () => void
}

/** The quest that a player follows: what was settled last, and what comes next. */
export function FollowedQuestCard({ table, quest, open }: FollowedQuestCardProps) {
  // The last in the order of the list, not by time. Hidden objectives are passed over, so that
  // none shows up as settled. If none qualifies, the result is undefined and its step is simply
  // left out below.
  const settled = quest.objectives.findLast(({ state, hidden }) => state !== 'open' && !hidden)
  const next = nextOpenObjective(quest)
  return (
    <section className="quest-followed sheet" data-tone="paper" aria-label={`Following: ${quest.title}`}>
      <p className="flex justify-between">
        <span className="caps">{quest.main ? 'Main quest' : 'Quest'}</span>
        <FollowingBadge />
      </p>
      <h2 className="heading">{quest.title}</h2>
      <ul className="quest-steps">
        {[settled, next].map(
          (objective) => objective && <QuestStep key={objective.id} table={table} objective={objective} />,
        )}
      </ul>
      <div className="quest-acts">
        <Button onClick={open}>
          Open quest <span className="arrow">→</span>
        </Button>
        <ShowOnMap table={table} quest={quest} />
      </div>
    </section>
  )
}

export function ShowOnMap({ table, quest }: Omit<FollowedQuestCardProps, 'open'>) {
  const seat = useSeat()
  const href = questMapLink(table, quest, seat)
  // Whether there is a link depends on the table, the quest and who is looking.
  if (!href) return null
  return (
    <AppLink href={href} className={buttonClass('secondary')}>
      <MapIcon className="ico" aria-hidden />
      Show on map
    </AppLink>
  )
}
