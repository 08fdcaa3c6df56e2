/*
 * Renders the full record of one NPC as a heading plus folding subjects, or the editor in place of
 * the subjects. Facts are derived from the table on each render, and the seat's role then decides
 * which subjects appear and which start open. The talk state from useNpcTalk is shared by the
 * heading, the message counts and the message list. Removal and editing are tied together by a
 * ref, so that a removal begun here isn't reported as a loss.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { isNpcVisible } from '#model/rules/npcs/npc-presence.ts'
import { characterLocationId } from '#model/rules/party/character-location.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { questsGivenBy } from '#model/rules/quests/quest-lists.ts'
import { asksDmInTalk, unanswered } from '#model/rules/review/message.ts'
import { NpcQuestStrip } from '#encounters/quests/npc-quest-strip.tsx'
import { CharacterPlacementPanel } from '#party/placement/character-placement-panel.tsx'
import { RemovePurseButton } from '#party/purses/remove-purse-button.tsx'
import { OverflowMenu } from '#shell/frame/overflow-menu.tsx'
import { libraryRecordHref } from '#shell/links/library-record-href.ts'
import { MapRecordStrip } from '#shell/maps/map-record-strip.tsx'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { defaultPortrait, Person } from '#ui/icons/person.tsx'
import { RecordHead } from '#ui/lists/list-with-record.tsx'
import { NpcBarterAnswers } from '../desk/npc-barter-answers.tsx'
import { NpcForges } from '../forge/npc-forges.tsx'
import { NpcServicePermissions } from '../services/npc-service-permissions.tsx'
import { NpcConversation } from '../talk/npc-conversation.tsx'
import { useFormToggle } from '../use-form-toggle.ts'
import { NpcEditor } from './npc-editor.tsx'
import { BarterLink, NpcGoods, NpcMessages, npcGoods, useNpcTalk } from './npc-interaction.tsx'
import type { ListedNpc } from './people-register.tsx'

/**
 * Given to the place subject as its anchor and looked up again as an element id when scrolling, so
 * both uses must keep the same string.
 */
const placeAnchor = 'npc-place'

/**
 * Extends the register's entry, so nearness and the services text arrive already worked out and
 * are not derived again here.
 */
interface NpcRecordProps extends ListedNpc {
  table: CampaignTable
  /** The DM looked after the place of the last one. */
  isPlacing: boolean
  /**
   * Called with the new fold state whenever the place subject is opened or closed, which lets the
   * parent carry it over to the next NPC.
   */
  onPlacing: (isPlacing: boolean) => void
  onClose: () => void
  onDuplicate: () => void
  /** Somebody else removed the NPC while the DM wrote this about them. */
  onLost: (draft: Npc) => void
}

const closingQuestion = {
  title: 'Close this unsaved NPC draft?',
  tone: 'discard',
  confirmLabel: 'Discard draft',
} as const

/** All about one of the world's people, a line for each subject. What waits is open. */
export function NpcRecord(props: NpcRecordProps) {
  const { table, npc, isNear, services, isPlacing, onPlacing, onClose, onDuplicate, onLost } = props
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const { joined, mine } = useRoomLink()
  // The editor reports unsaved changes through setDirty, and opener is the ref of the button that
  // toggles it.
  const { isOpen: isEditing, toggle, close, opener, setDirty } = useFormToggle('NPC', closingQuestion)
  // A ref and not state, because the editor's onLost callback must read the current value at the
  // moment it fires, without waiting for another render.
  const isRemovedHere = useRef(false)
  const { id, name, portrait, description, barterAllowed } = npc
  // Keeps the value from the first render. Folding the place subject later changes isPlacing
  // through onPlacing, but must not make the page scroll again.
  const [beginsAtPlace] = useState(isPlacing)
  useEffect(() => {
    // The optional call matters: players get no subject with this anchor, and neither does a DM
    // while the editor is open.
    if (beginsAtPlace) document.getElementById(placeAnchor)?.scrollIntoView({ block: 'nearest' })
  }, [beginsAtPlace])
  const talk = useNpcTalk(npc, table)
  // There the conversation shows who it is, and only a few words about them.
  const isQuiet = !isDm && talk.talks
  // False for the default portrait, so only a picture of the NPC's own earns a place under "More
  // about".
  const face = portrait !== defaultPortrait && portrait
  // Set only in the quiet view, whose heading leaves the description out. In the full view the
  // heading already shows it, and it would appear twice.
  const about = isQuiet && description
  const purse = findById(table.purses, id)
  // An NPC may have no purse. A bare id then stands in, so that the placement and location lookups
  // below still have something to work with.
  const placed = purse ?? { id }
  const place = characterPlacement(table, placed).inParty
    ? 'In party'
    : locationLabel(readMarket(table.journal.market), characterLocationId(table, placed))
  // Nearness is tested first, so an NPC who is both near and not visible reads "Nearby". "Hidden"
  // is left for those who are neither near nor visible.
  const presence = isNear ? 'Nearby' : isNpcVisible(npc, table) ? 'Away' : 'Hidden'
  const facts = [place, presence, barterAllowed ? 'Bartering allowed' : 'No bartering']
  // Empty for players, since every thread is tested against isDm first. For the DM it holds
  // threads with an unanswered message that asksDmInTalk also accepts.
  const waiting = talk.threads.filter(
    (thread) => isDm && unanswered(thread).length > 0 && asksDmInTalk(table, npc, thread),
  )
  // One name for each waiting thread. A thread whose purse is no longer on the table still counts,
  // as "Somebody".
  const asking = waiting.map(({ purseId }) => findById(table.purses, purseId)?.name ?? 'Somebody')
  // Counts the messages of all threads, not just the waiting ones. The removal prompt uses the
  // same sum to list what goes with the NPC.
  const messages = talk.threads.reduce((sum, thread) => sum + thread.messages.length, 0)
  const goods = npcGoods(table, id)
  // An empty string for players or without a purse, which the filter in the inventory hint then
  // drops together with its separator.
  const funds = isDm && purse ? formatCopper(coinsToCopper(purse.coins)) : ''
  const quests = questsGivenBy(table, id, seat).length
  // Any one of three sources is enough: the services text, services stored on the NPC, or a
  // provider entry in the services state. It counts for the DM only; players see the Services
  // subject just when the NPC has a forge profile.
  const serves =
    services !== '' ||
    (npc.services ?? []).length > 0 ||
    readServices(table.journal.services).providers.some(({ npcId }) => npcId === id)
  const worksAtForge = readBlacksmith(table.journal.blacksmith).profiles.some(({ npcId }) => npcId === id)
  // This is false for players. The quiet heading takes no actions, which loses nothing, because it
  // is never shown to the DM.
  const actions = isDm && (
    <>
      <Button
        ref={opener}
        variant={isEditing ? 'ghost' : 'secondary'}
        aria-pressed={isEditing}
        onClick={() => void toggle()}
      >
        {isEditing ? 'Close editor' : 'Configure NPC'}
      </Button>
      <OverflowMenu
        label={`Actions for ${name}`}
        items={[
          { label: 'Duplicate NPC', onSelect: onDuplicate },
          { label: 'Open in Library', href: libraryRecordHref('npc', id) },
        ]}
      />
    </>
  )
  // Which subjects start open depends on what waits. If one of two threads awaits the DM, Messages
  // opens and "Talk & barter" stays folded; if none does, it is the other way round, provided the
  // NPC can talk. With isPlacing set and nobody waiting, both stay folded and the place subject
  // opens instead. Opening the editor unmounts the subjects, so closing it mounts them anew with
  // the defaults of that moment. Removal is offered only if there is a purse and the room is
  // either not joined or the user's own.
  return (
    <>
      {isQuiet ? (
        <RecordHead title={name} isQuiet onClose={onClose} />
      ) : (
        <RecordHead
          title={name}
          picture={<Person name={name} portrait={portrait} />}
          actions={actions}
          onClose={onClose}
        >
          <p className="small hint">{[services, ...facts].filter(Boolean).join(' · ')}</p>
          {!isEditing && description && <p className="whitespace-pre-line">{description}</p>}
          {!isEditing && barterAllowed && talk.isHere && <BarterLink npc={npc} />}
        </RecordHead>
      )}
      {isEditing ? (
        <>
          <NpcEditor
            table={table}
            npc={npc}
            onDone={close}
            onDirty={setDirty}
            onLost={(draft) => isRemovedHere.current || onLost(draft)}
          />
          {purse && (!joined || mine) && (
            <RemovePurseButton
              purse={purse}
              label="Remove NPC"
              also={[
                ...(description ? ['the description'] : []),
                ...(portrait ? ['the portrait'] : []),
                ...(messages > 0 ? [countOf(messages, 'message')] : []),
              ]}
              onRemoving={(isRemoving) => {
                // Follows the button both ways. While true, the editor's onLost is swallowed; once
                // it is false again, a removal by somebody else reaches the parent with the draft.
                isRemovedHere.current = isRemoving
              }}
            />
          )}
        </>
      ) : (
        <div className="people-subjects">
          {isQuiet && <NpcConversation npc={npc} table={table} />}
          {(face || about) && (
            <Subject
              title={`More about ${name}`}
              hint={[face && 'Portrait', about && 'Description'].filter(Boolean).join(' · ')}
            >
              {face && <img src={face} alt={`Portrait of ${name}`} />}
              {about && <p className="people-words">{about}</p>}
            </Subject>
          )}
          <Subject
            title="Messages"
            hint={
              asking.length > 0 ? (
                <strong>
                  {joinNames(asking)} {asking.length === 1 ? 'waits' : 'wait'} for an answer
                </strong>
              ) : (
                countText(messages, 'message')
              )
            }
            isOpen={asking.length > 0 || (!talk.talks && !isPlacing)}
            anchorId="npc-messages"
          >
            <NpcMessages npc={npc} talk={talk} />
          </Subject>
          {isDm && talk.talks && (
            <Subject title="Talk & barter" hint="As one of the party" isOpen={asking.length === 0 && !isPlacing}>
              <NpcConversation npc={npc} table={table} isIntroduced />
            </Subject>
          )}
          {(isDm || goods.length > 0) && (
            <Subject
              title={isDm ? 'Inventory & funds' : 'Inventory'}
              hint={[countText(goods.length, 'item'), funds].filter(Boolean).join(' · ')}
            >
              <NpcGoods npc={npc} table={table} />
            </Subject>
          )}
          {(isDm || quests > 0) && (
            <Subject title="Quests" hint={quests > 0 ? String(quests) : `None from ${name} yet`} isOpen={!isDm}>
              <NpcQuestStrip npcId={id} name={name} />
            </Subject>
          )}
          {isDm ? (
            <Subject
              title="Place & downtime"
              hint={`${place} · ${isNpcVisible(npc, table) ? 'Visible to players' : 'Hidden from players'}`}
              isOpen={isPlacing}
              anchorId={placeAnchor}
              onFold={onPlacing}
            >
              <MapRecordStrip reference={{ kind: 'npc', id }} />
              <CharacterPlacementPanel npcId={id} />
            </Subject>
          ) : (
            <MapRecordStrip reference={{ kind: 'npc', id }} hideUnplacedForPlayers />
          )}
          {(worksAtForge || (isDm && serves)) && (
            <Subject title="Services" hint={services || 'None in use'} isOpen={!isDm}>
              <NpcForges npc={npc} table={table} dm={isDm} />
              {isDm && <NpcServicePermissions npc={npc} table={table} />}
            </Subject>
          )}
          {isDm && barterAllowed && <NpcBarterAnswers npc={npc} table={table} />}
        </div>
      )}
    </>
  )
}

/**
 * Zero becomes "None yet", so an empty subject still has a hint to show on its folded line.
 */
const countText = (count: number, word: string) => (count === 0 ? 'None yet' : countOf(count, word))

interface SubjectProps {
  title: string
  /**
   * A node and not a string, because the Messages hint becomes a strong element when somebody
   * waits.
   */
  hint: ReactNode
  isOpen?: boolean
  anchorId?: string
  onFold?: (isOpen: boolean) => void
  children: ReactNode
}

/**
 * Passes isOpen on as defaultOpen, so it is a starting state and not a controlled one. Left out,
 * the subject starts folded.
 */
function Subject({ isOpen = false, ...rest }: SubjectProps) {
  return <FoldSection look="line" defaultOpen={isOpen} {...rest} />
}
