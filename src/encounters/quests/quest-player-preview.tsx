/*
 * Shows the DM a quest as one chosen character would read it. It builds a player's view of the
 * whole campaign for that character's purse, looks the quest up again in that view, and draws the
 * sheet and chronicle from the result. What the player view leaves out is therefore missing here
 * too.
 */
import { useState } from 'react'
import { deepFreeze } from '#model/base/frozen.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Quest } from '#model/records/quests/quest.ts'
import { questAudienceCharacters } from '#model/rules/quests/quest-knowers.ts'
import { campaignQuests, isQuestShared } from '#model/rules/quests/quest-lists.ts'
import { playerView } from '#model/view/player-view.ts'
import { SelectField } from '#ui/controls/select.tsx'
import { QuestSheet } from './quest-sheet.tsx'
import { PartHead, QuestChronicle } from './quest-views.tsx'

/** The campaign as one character's device gets it; a draft as if the party were told of it. */
function previewQuestAsPlayer(table: CampaignTable, { id, audience }: Quest, purseId: string): CampaignTable {
  // Only the previewed quest is changed, and only while its audience is `none`; a quest told to
  // chosen characters keeps that audience.
  const told = campaignQuests(table).map((quest): Quest =>
    quest.id === id && audience.kind === 'none' ? { ...quest, audience: { kind: 'party' } } : quest,
  )
  // Builds new objects around the changed list, so the DM's own table stays as it was.
  const journal = { ...table.journal, quests: { quests: told } }
  return playerView(deepFreeze({ ...table, journal }), { id: '', role: 'player', purseIds: [purseId] })
}

/** What one character reads of a quest. */
export function QuestPlayerPreview({ table, quest }: { table: CampaignTable; quest: Quest }) {
  const characters = questAudienceCharacters(table, quest)
  const [chosen, setChosen] = useState(characters[0]?.id)
  // The choice is checked on each render: if the chosen character has left the audience, the first
  // one left is shown instead, and with nobody left there is no preview.
  const purseId = findById(characters, chosen ?? '')?.id ?? characters[0]?.id
  if (purseId === undefined) return <p>No player character can see this quest yet.</p>
  const view = previewQuestAsPlayer(table, quest, purseId)
  // Taken from the view, not from the `quest` prop, which still holds everything the DM knows. It
  // may be missing, and then a sentence says so.
  const shown = findById(campaignQuests(view), quest.id)
  return (
    <div className="grid gap-3">
      {!isQuestShared(quest) && (
        <p className="banner">Nobody can see this draft yet. Shown as if you revealed it to the party.</p>
      )}
      {characters.length > 1 && (
        <SelectField label="See it as" options={characters} value={purseId} onChange={setChosen} />
      )}
      {shown ? (
        <div className="slip grid gap-4" data-tone="paper">
          <QuestSheet table={view} quest={shown} purseIds={[purseId]} />
          <section aria-label="Chronicle">
            <PartHead>Chronicle</PartHead>
            <QuestChronicle quest={shown} table={view} />
          </section>
        </div>
      ) : (
        <p>This character cannot see the quest.</p>
      )}
    </div>
  )
}
