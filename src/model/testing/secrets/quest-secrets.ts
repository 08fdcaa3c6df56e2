/*
 * Sets the campaign's quests: one that Ana shares in but knows only in part, one of Ben's, and
 * drafts. The known quest refers by id to maps, markers, people and a faction that other secrets
 * add, so those ids have to match.
 */
import type { Quest } from '../../records/quests/quest.ts'
import { quest } from '../campaign.ts'
import type { Secret } from './secret.ts'

/** A draft, a quest that others know, and all that the party doesn't know of its own. */
export const questSecrets: Secret = ({ journal }, { text, copper, extra }) => {
  // An objective in one campaign only, yet the area a1 names its id in both. The log's second line
  // is marked as shared but belongs to this objective too.
  const hidden = { id: 'hidden', text, state: 'open', hidden: true, locationId: 'port' } as const
  const dmLine = { at: 5, text, shared: false }
  // The renown reward lies between 1 and 99 for whole amounts from 0 up: 700 leaves 7 and gives 8,
  // and 99 leaves 0 and gives 1.
  const known: Quest = quest({
    id: 'known',
    audience: { kind: 'characters', purseIds: ['ana', 'shade'] },
    giverNpcId: 'spy',
    giverFactionId: 'watch',
    objectives: [
      { id: 'next', text: 'Ask around', state: 'open', marker: { mapId: 'm2', markerId: 'k' } },
      ...(extra ? [hidden] : []),
    ],
    markers: [
      { mapId: 'm1', markerId: 'k' },
      { mapId: 'm3', markerId: 'k' },
    ],
    areas: [
      { id: 'a1', mapId: 'm1', x: 0.5, y: 0.5, r: 0.1, label: text, objectiveId: 'hidden' },
      { id: 'a2', mapId: 'm2', x: 0.5, y: 0.5, r: 0.1, label: text },
      { id: 'a3', mapId: 'm3', x: 0.9, y: 0.9, r: 0.1, label: text },
      ...(extra ? [{ id: 'a4', mapId: 'm4', x: 0.9, y: 0.9, r: 0.1 }] : []),
    ],
    renownRewards: [{ factionId: 'watch', delta: (copper % 99) + 1, target: { kind: 'party' } }],
    rewardLinks: [{ kind: 'ledger', id: 'gone', label: text, at: 5 }],
    log: extra
      ? [
          { ...dmLine, id: 'l1' },
          { ...dmLine, id: 'l2', shared: true, objectiveId: 'hidden' },
        ]
      : [],
    dmNotes: text,
    editedAt: copper,
    revision: copper,
  })
  const others = quest({ id: 'others', audience: { kind: 'characters', purseIds: ['ben'] }, title: text })
  const quests = [known, others, quest({ id: 'draft', title: text })]
  if (extra) quests.push(quest({ id: 'draft-2', title: text }))
  journal.quests = { quests }
}
