/*
 * Lists character sheets in groups, with search, creation and import, and shows the roll log of
 * one campaign the user runs. The campaign code decides where the people come from: for the open
 * room or no campaign they are the library's characters matched with the table, for another
 * campaign they come with its roll policy. Either way they are filtered by the query, grouped, put
 * in a fixed order and sorted by name. The same code feeds the roll log and the switch for manual
 * rolls.
 */
import { ChevronRight } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { isPartySheet, partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { useLedgerState, useRoomLink, useTable } from '#ledger/use-ledger.ts'
import { groupBy } from '#model/base/group-by.ts'
import { findById } from '#model/base/index-of-id.ts'
import { isInParty, isNpcCharacter } from '#model/rules/party/character-placement.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { matcher } from '#model/base/search.ts'
import { campaignsToldApart } from '#rooms/campaigns-told-apart.ts'
import { RollLog } from '#shell/dice/roll-log.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { sheetHref } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { PersonGroup, PersonLine } from '#ui/lists/person-groups.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { classText, usePartyReadouts } from '../characters/use-party-readouts.ts'
import { SheetImport } from './import/sheet-import.tsx'
import { useNewCharacter } from './use-new-character.ts'
import { useRollPolicy } from './use-roll-policy.ts'
import { type SheetLibrary, withoutCampaign } from './use-sheet-library.ts'
import './all-sheets.css'

interface AllSheetsProps {
  library: SheetLibrary
  onCreated: (id: string) => void
  onOpen: (id: string) => void
}

/** The DM's list of everybody's sheets, and what is rolled in the campaign. */
export function AllSheets({ library, onCreated, onOpen }: AllSheetsProps) {
  const { ready, fault } = useLedgerState()
  const { characters, campaigns, device, hasAccount, isLoading, error, reload } = library
  const { code: openCode = '' } = useRoomLink()
  const { create, createBlank, isBusy, isOff, ...made } = useNewCharacter(library, onCreated)
  // Only campaigns where the account is DM can be picked here or have their log shown.
  const hosted = campaigns.filter(({ role }) => role === 'dm')
  const isRollsAsked = useAddressed('dm-roll-controls') !== false
  // Undefined means nothing has been picked yet, which is different from an empty string, the
  // value of the option for the campaign on this device.
  const [chosen, setChosen] = useState<string>()
  // `??` keeps a picked empty string, where `||` would jump back to a default. With no open room
  // and a first hosted campaign "B", the start is "B"; picking the empty option then stays empty.
  // The open room goes before the first hosted campaign, which is not taken when useAddressed
  // gives false.
  const wanted = chosen ?? (openCode || (isRollsAsked ? hosted[0]?.code : ''))
  // The open room's log has its place before the account has said that it is the DM's. A device's campaign has none.
  const code = hosted.find((campaign) => campaign.code === wanted)?.code ?? (isLoading ? openCode : '')
  // The code is empty when no campaign applies. The policy brings both the manual-roll permission
  // and, for a campaign other than the open one, the characters to list.
  const { policy, ...rolls } = useRollPolicy(code)
  const [query, setQuery] = useState('')
  // Spaces alone do not count as a search, so they neither unfold the NPCs nor change the message
  // for an empty list.
  const isSought = query.trim() !== ''
  // Without the account, a shared campaign has no log here, and its characters all the same.
  const isElsewhere = code !== '' && code !== openCode
  // Another campaign counts as being read until its policy or an error arrives. Until then its
  // list is empty for want of an answer, and the message that nobody is there has to wait.
  const isReading = isLoading || (isElsewhere && !policy && !rolls.error)
  // Worked out whichever campaign is shown: a hook must run on every render, and the import takes
  // these as `others` even while the list shows another campaign.
  const here = useCharactersHere(library)
  const people = isElsewhere
    ? (policy?.characters ?? []).map(({ id, name }) => ({
        id: `campaign:${code}:${id}`,
        name,
        portrait: undefined,
        about: 'View sheet',
        group: 'Characters' as const,
      }))
    : here
  const match = matcher(query)
  // Filtering comes before grouping, so a group's count is the number of matches and a group
  // without a match has no heading.
  const found = people.filter(({ name }) => match(name))
  const groups = [...groupBy(found, ({ group }) => group)].toSorted(
    ([a], [b]) => groupOrder.indexOf(a) - groupOrder.indexOf(b),
  )
  return (
    <section aria-label="Interactive characters">
      <FeatureHeader
        className="character-head"
        eyebrow={
          <>
            <TextLink href="/party?section=characters">
              <span className="arrow arrow--back">←</span> Party
            </TextLink>
            <span className="character-motto">YOUR ADVENTURER, EVERYWHERE</span>
          </>
        }
        title="Character sheets"
        subtitle="Your sheet, funds and inventory — on phone or computer."
        primary={
          <>
            <SheetImport
              label="Import a new character"
              className="as-icon"
              others={here}
              disabled={isOff}
              onImport={(sheet, _, __, earlier) => create(sheet, undefined, earlier)}
            />
            <Button disabled={isOff} onClick={() => void createBlank()}>
              Create character
            </Button>
          </>
        }
        overflow={[
          hasAccount && {
            label: 'Create account-only character',
            disabledReason: isBusy ? 'One is being made' : undefined,
            onSelect: () => void createBlank(true),
          },
          hasAccount && {
            label: 'Refresh character list',
            disabledReason: isLoading ? 'On its way' : undefined,
            onSelect: reload,
          },
          code !== '' && { label: 'Refresh campaign characters', onSelect: rolls.reload },
          code !== '' && {
            label: 'Review character imports',
            href: `/features/review?from=%2Fcharacters&code=${code}`,
          },
          { label: 'My account', href: '/account' },
        ]}
      />
      <div className="content all-sheets">
        <section aria-label="Characters">
          <ErrorLine>{fault}</ErrorLine>
          <ErrorLine>{error}</ErrorLine>
          <ErrorLine>{made.error}</ErrorLine>
          {!ready && !fault && <p role="status">Opening your characters…</p>}
          {characters && (
            <div className="all-sheets-tools">
              <SearchField label="Choose character" placeholder="Find a character" value={query} onChange={setQuery} />
              {hosted.length > 0 && (
                <Select
                  aria-label="DM campaign"
                  options={[
                    !hosted.some((campaign) => campaign.code === openCode) && {
                      value: '',
                      label: device?.name ?? 'This campaign',
                    },
                    ...campaignsToldApart(hosted),
                  ]}
                  value={code}
                  onChange={setChosen}
                />
              )}
            </div>
          )}
          <div className="person-groups">
            {groups.map(([group, members]) => (
              <PersonGroup
                // A search shows whom it finds, whatever was folded.
                key={`${group} ${isSought}`}
                title={group}
                count={members.length}
                isOpen={group !== 'NPCs' || isSought}
                className={members.length > 12 && 'is-long'}
              >
                {members
                  .toSorted((a, b) => compareNames(a.name, b.name))
                  .map(({ id, ...person }) => (
                    <li key={id}>
                      <AppLink href={sheetHref(id)} className="person-row" onClick={() => onOpen(id)}>
                        <PersonLine {...person} />
                        <ChevronRight className="ico hint" aria-hidden />
                      </AppLink>
                    </li>
                  ))}
              </PersonGroup>
            ))}
          </div>
          {characters && found.length === 0 && !isReading && <Nobody isSought={isSought} />}
        </section>
        {characters && code !== '' && (
          <section
            id="dm-roll-controls"
            tabIndex={-1}
            aria-label="DM character & roll controls"
            className="all-sheets-rolls"
          >
            <RollLog code={code}>
              {policy && (
                <CheckboxRow
                  label="Allow manual rolls in this campaign"
                  hint="Players can enter physical-dice totals when enabled. Every entry is labeled manual. This permission is checked for each roll."
                  checked={policy.manualAllowed}
                  disabled={rolls.isBusy}
                  onChange={(isAllowed) => void rolls.allow(isAllowed)}
                />
              )}
              <ErrorLine>{rolls.error}</ErrorLine>
            </RollLog>
          </section>
        )}
      </div>
    </section>
  )
}

/**
 * The order of the headings on the page. ListedSheet takes its group type from this list, so a
 * group missing here does not compile, and indexOf in the sort finds a place for each.
 */
const groupOrder = ['In party', 'Away', 'Characters', 'NPCs', 'My account'] as const

interface ListedSheet {
  id: string
  name: string
  /**
   * Undefined for sheets without a purse at the table, and for characters of another campaign,
   * whose policy entries are read for id and name alone.
   */
  portrait: string | undefined
  about: ReactNode
  group: (typeof groupOrder)[number]
}

/** Those of the open campaign, and the account's own. */
function useCharactersHere({ characters = [] }: SheetLibrary): ListedSheet[] {
  const table = useTable()
  const readouts = usePartyReadouts()
  return characters.map(({ id, name, place }) => {
    // partySheetId('') gives the bare prefix, and its length is cut off the id. With a prefix of
    // "party:", the id "party:ana" leaves "ana" to look up among the purses. A sheet that is not a
    // party sheet skips the lookup.
    const purse = table && isPartySheet(id) ? findById(table.purses, id.slice(partySheetId('').length)) : undefined
    // Without an open table, or when the table has no such purse, the sheet is still listed, under
    // the account, with its place as the description.
    if (!table || !purse) {
      const about = place === withoutCampaign ? 'In no campaign' : place
      return { id, name, portrait: undefined, about, group: 'My account' }
    }
    // The readout may be missing for a purse; classText is then given undefined for the body.
    const about = classText(table, purse, readouts.find(({ purseId }) => purseId === purse.id)?.body)
    // NPC is asked first, so an NPC who travels with the party is listed under NPCs and not under
    // "In party".
    const group = isNpcCharacter(table, purse) ? 'NPCs' : isInParty(table, purse) ? 'In party' : 'Away'
    return { id, name, portrait: purse.portrait, about, group }
  })
}

/**
 * An empty result of a search does not mean that there are no characters, so the two cases get
 * different words.
 */
function Nobody({ isSought }: { isSought: boolean }) {
  return isSought ? <p className="small hint">Nobody is called that.</p> : <EmptyState title="No characters yet." />
}
