/*
 * Lays out the party screen: a header with tabs, the section that is open, and a dialog for the
 * action under way. The seat and the campaign table decide which purses are shown and what is
 * locked, and the address says which section and action to begin with. Sections don't open forms
 * themselves: they call back to the screen, which sets the action, and the dialog draws the form
 * that belongs to it. Characters and funds can stay mounted while hidden, whereas the pool and
 * fairness sections are mounted anew each time they are chosen.
 */
import { clsx } from 'clsx'
import {
  type ComponentType,
  type ReactNode,
  Suspense,
  useCallback,
  useDeferredValue,
  useEffect,
  useMemo,
  useState,
} from 'react'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerState, useRoomLink, useSeat, useTable } from '#ledger/use-ledger.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { combinedWealth } from '#model/rules/party/wealth.ts'
import { poolLots } from '#model/rules/treasure/pool-lots.ts'
import { useBackLayer } from '#shell/back/use-back-layer.ts'
import { TurnNotice } from '#shell/connection/turn-notice.tsx'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { purseAnchorId } from '#shell/links/anchors.ts'
import { PreviewAsPlayerDialog } from '#shell/preview/preview-as-player-dialog.tsx'
import { BesideList } from '#ui/beside-list.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import { lazyPart } from '#ui/lazy-part.tsx'
import { NoCharacter } from './no-character.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { columnsFor } from '#ui/money/worth.tsx'
import { type TabItem, tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { SplitPartyButton } from './groups/split-party-button.tsx'
import {
  type LinkedActionProps,
  type PartyActionId,
  partyActions,
  type PartyActionStart,
} from './actions/party-actions.ts'
import { PartyCharacters } from './characters/party-characters.tsx'
import { CombinedWealth } from './combined-wealth.tsx'
import { FirstPurses } from './first-purses.tsx'
import { PartyInventoryPanel } from './inventory/party-inventory-panel.tsx'
import { PurseStrip } from './purses/purse-strip.tsx'
import { openPurse, Wallets } from './purses/wallets.tsx'
import { partyPurses } from './party-purses.ts'
import { type PartySection, type StartedAction, usePartyAddress } from './use-party-address.ts'
import './party.css'

/**
 * Stands in the dialog in place of a form that edits directly, when the seat isn't the DM's.
 */
const sharedEdits =
  'Only the DM can directly edit funds and inventory in shared modes. Use Buy, Sell, Give, or Request loan.'

/**
 * The pool section leaves both steps to the screen: one creates a fund and goes to its purse, the
 * other opens the dialog for selling and splitting.
 */
export interface PoolSectionProps {
  /** Where there is no fund that could hold a pool. */
  onAddFund?: (() => void) | undefined
  /** Sells what lies in the pool, too, which only the DM may. */
  onSellSplit: () => void
}

/** The sections that other features bring; each is loaded when it is first opened. */
export interface PartySections {
  pool: ComponentType<PoolSectionProps>
  fairness: ComponentType
}

/** The party's characters, money and goods; for players, their own. */
export function PartyScreen({ sections }: { sections: PartySections }) {
  return (
    <AppShell>
      <Party sections={sections} />
    </AppShell>
  )
}

/** It follows the whole campaign, which the frame needn't. */
function Party({ sections: { pool: Pool, fairness: Fairness } }: { sections: PartySections }) {
  const seat = useSeat()
  const { joined, mine } = useRoomLink()
  const { ready, fault } = useLedgerState()
  const table = useTable()
  // Kept between renders, because the wealth below is computed from this very array. It is empty
  // until the table has loaded, so an empty list alone doesn't mean that there are no purses.
  const purses = useMemo(() => (table ? partyPurses(table, seat) : []), [table, seat])
  const characters = purses.filter(({ kind }) => kind === 'character')
  const wealth = useMemo(() => combinedWealth(purses, table?.holdings ?? []), [purses, table?.holdings])
  const isDm = seat.role === 'dm'
  // A player is locked at any time; the DM is locked only while joined to a room in which the turn
  // is somebody else's. A DM who is in no room can edit freely.
  const isLocked = !isDm || (joined && !mine)
  const canSplit = !useIsPlayerCopy()

  const { asked, setSection, openSection, action, setAction, closeAction, closePreview, ...chosen } = usePartyAddress()
  // Players have no characters tab, so an address or an earlier choice that asks for it leads them
  // to the funds.
  const section = !isDm && chosen.section === 'characters' ? 'funds' : chosen.section
  // Once seen, it stays on the page: what was typed there outlives a look at another section.
  const [hasFunds, setHasFunds] = useState(false)
  // Set while rendering, so that React starts over before it draws the children and the funds are
  // there at once. The check on hasFunds keeps this from going round forever.
  if (section === 'funds' && !hasFunds) setHasFunds(true)
  const isLoaded = table !== undefined
  // A link to a purse can be followed only once the table is there, since the purse isn't on the
  // page before. The effect depends on the hash as well, so a later link to another purse works
  // too.
  useEffect(() => {
    if (isLoaded && asked.hash.startsWith('purse-')) openPurse(asked.hash)
  }, [isLoaded, asked.hash])
  const { createPurse } = useLedgerActions()
  const [newId, setNewId] = useState<string>()
  const add = async (kind: Purse['kind']) => {
    // Without an id nothing was created, and the user stays where they are. Otherwise the new id
    // goes down to the wallets, which are on the funds section.
    const id = await createPurse(kind)
    if (!id) return
    setSection('funds')
    setNewId(id)
  }
  // True once the DM has come from a character to a purse. As long as the funds are shown, Back
  // then returns to the characters instead of leaving the screen.
  const [isLedToPurse, setLedToPurse] = useState(false)
  // The address stays as it was: Back is on its way through the history just then.
  useBackLayer(isLedToPurse && section === 'funds', () => setSection('characters'))
  // Choosing a tab by hand ends the trip from a character, so Back no longer leads to the
  // characters on its account.
  const chooseSection = (id: PartySection) => {
    setLedToPurse(false)
    openSection(id)
  }
  // Also called with "new" in place of an id, when the DM wants to add a character.
  const showPurse = (purseId: string) => {
    setSection('funds')
    // The section is still the one of this render, although the line above has just asked for
    // another. So this tells where the user came from.
    if (section === 'characters') setLedToPurse(true)
    // The purse stands on the other section, which has to be there first.
    setTimeout(openPurse, 50, purseAnchorId(purseId), performance.now())
  }
  // The section behind the dialog is set first, so that closing the dialog leaves the user with
  // the funds. The second argument fills in what is known already, such as the purse whose split
  // button was pressed.
  const start = (id: PartyActionId, from: PartyActionStart = {}) => {
    setSection('funds')
    setAction({ id, ...from })
  }
  // The same function for good: with another one, the whole inventory would be drawn again.
  const giveHolding = useCallback(
    ({ id, purseId }: Holding) => {
      // Does what start does with "give", but relies on nothing except the two setters, so that
      // its identity can last.
      setSection('funds')
      setAction({ id: 'give', purseId, holdingId: id })
    },
    [setSection, setAction],
  )
  // Held here and not in the inventory panel, because the foot bar changes its class as well while
  // goods are being selected.
  const [isSelecting, setSelecting] = useState(false)
  // Zero until the table has loaded. The number serves both the count on the tab and the tab's
  // spoken name.
  const lots = useMemo(() => (table ? poolLots(table).length : 0), [table])
  // The DM has characters and funds apart. A player has one tab for both goods and money, with a
  // short label and a fuller name.
  const own: TabItem<PartySection>[] = isDm
    ? [
        { id: 'characters', label: 'Characters' },
        { id: 'funds', label: 'Funds & inventory' },
      ]
    : [{ id: 'funds', label: 'Inventory', name: 'Inventory & purse' }]
  // With no lots, the name leaves the number out instead of speaking of zero.
  const poolName = lots > 0 ? `Treasure pool, ${countOf(lots, 'lot')}` : 'Treasure pool'
  // Pool and fairness follow for either role, after the tabs that depend on it.
  const tabs: TabItem<PartySection>[] = [
    ...own,
    { id: 'pool', label: 'Pool', name: poolName, count: lots },
    {
      id: 'fairness',
      label: (
        <>
          Fairness <Badge>New</Badge>
        </>
      ),
    },
  ]

  // The characters are mounted for the DM from the moment the table is there, and the funds from
  // their first showing; both are then hidden, not removed, so their state lasts. The foot bar
  // belongs to the DM's funds and needs at least one purse. The dialog stands outside the
  // sections, so a change of section behind it doesn't unmount a form that is being filled in.
  return (
    <>
      <FeatureHeader
        title={isDm ? 'Party' : 'Inventory & purse'}
        primary={
          isDm && (
            <>
              <PreviewAsPlayerDialog isAsked={asked.preview === '1'} onClose={closePreview} />
              <SplitPartyButton isOff={isLocked} isAsked={asked.action === 'split-party'} onClose={closeAction} />
              <Button
                disabled={purses.length === 0}
                offBecause={isLocked ? 'Add loot when it is your turn.' : undefined}
                onClick={() => start('add')}
              >
                + Add loot
              </Button>
            </>
          )
        }
      >
        <Tabs label="Party sections" prefix="party" tabs={tabs} current={section} onChange={chooseSection} />
        <FeatureLink feature="reports" anchor="full-activity">
          Ledger
        </FeatureLink>
      </FeatureHeader>
      <div {...tabPanel('party', section)}>
        <div className="content">
          <ErrorLine>{fault}</ErrorLine>
          {!ready && !fault && <Waits />}
          <Suspense fallback={<Waits />}>
            {table && section === 'pool' && (
              <Pool
                onAddFund={isLocked ? undefined : () => void add('party')}
                onSellSplit={() => start('sell-split')}
              />
            )}
            {table && section === 'fairness' && <Fairness />}
          </Suspense>
          {table && isDm && (
            <PartyCharacters
              table={table}
              characters={characters}
              isShown={section === 'characters'}
              isLocked={isLocked}
              onAdd={() => showPurse('new')}
              onAward={() => setAction({ id: 'xp' })}
              onInventory={showPurse}
            >
              <FirstPurses isLocked={isLocked} onAdd={add} />
            </PartyCharacters>
          )}
          {table && (
            <BelowGroup table={table} isShown={!isDm && section === 'funds'}>
              {section === 'funds' &&
                purses.length === 0 &&
                (isDm ? <FirstPurses isLocked={isLocked} onAdd={add} /> : <NoCharacter />)}
              {hasFunds && purses.length > 0 && (
                <BesideList
                  hidden={section !== 'funds'}
                  style={columnsFor(wealth.total)}
                  sum={<CombinedWealth wealth={wealth} owners={!isDm && joinNames(purses.map(({ name }) => name))} />}
                  sheet={
                    <Wallets
                      purses={purses}
                      holdings={table.holdings}
                      isDm={isDm}
                      isLocked={isLocked}
                      canSplit={canSplit}
                      newId={newId}
                      onAdd={add}
                      onSplit={(purseId) => start('split', { purseId })}
                      onShow={showPurse}
                    />
                  }
                >
                  {!isDm && (
                    <PurseStrip
                      purses={purses}
                      canSplit={canSplit}
                      onGive={() => start('give')}
                      onSplit={() => start('split')}
                      onSellSplit={() => start('sell-split')}
                    />
                  )}
                  <PartyInventoryPanel
                    purses={purses}
                    holdings={table.holdings}
                    readOnly={isLocked}
                    isSelecting={isSelecting}
                    onSelecting={setSelecting}
                    onGive={giveHolding}
                  />
                </BesideList>
              )}
            </BelowGroup>
          )}
        </div>
        {table && isDm && section === 'funds' && purses.length > 0 && (
          <FootBar
            label="Money and goods"
            className={clsx('wallet-buttons', isSelecting && 'is-beside-selection')}
            data-tone="paper"
          >
            <WalletButton label="Give" onClick={() => start('give')} />
            {canSplit && <WalletButton label="Split coins" onClick={() => start('split')} />}
            {canSplit && <WalletButton label="Sell & split" onClick={() => start('sell-split')} />}
            <WalletButton label="Payment" disabled={isLocked} onClick={() => start('pay')} />
          </FootBar>
        )}
      </div>
      {table && action && (
        <ThemedDialog open title={partyActions[action.id].title} onOpenChange={(open) => !open && closeAction()}>
          <ActionForm purses={purses} action={action} isLocked={!isDm} onStart={start} onDone={closeAction} />
        </ThemedDialog>
      )}
    </>
  )
}

/** Few parties are split: what tells of groups loads when one is. */
const PlayerGroupPanel = lazyPart(async () => (await import('./groups/player-group-panel.tsx')).PlayerGroupPanel)

interface BelowGroupProps {
  table: CampaignTable
  /**
   * Concerns the group panel alone; the children are drawn either way.
   */
  isShown: boolean
  children: ReactNode
}

/** Together with the player's group, which would push away what is in use already. */
function BelowGroup({ table, isShown, children }: BelowGroupProps) {
  // Deferred: when the party splits, all stays in sight until the group has loaded.
  const isSplit = useDeferredValue(isPartySplit(table))
  // Panel and children share one boundary. If the party is split already when this mounts, the
  // deferred value is true from the start, and the fallback stands for both until the panel has
  // loaded. So the panel doesn't arrive above a list that somebody is reading.
  return (
    <Suspense fallback={<Waits />}>
      {isShown && isSplit && <PlayerGroupPanel />}
      {children}
    </Suspense>
  )
}

interface WalletButtonProps {
  /**
   * Serves twice, as the button's text and as the key of its emblem, so a new label needs an
   * emblem of that name.
   */
  label: NavigationIcon
  onClick: () => void
  disabled?: boolean
}

/**
 * Whatever isn't the label goes straight to the button element, which is how it gets its click
 * handler and its disabled state.
 */
function WalletButton({ label, ...rest }: WalletButtonProps) {
  return (
    <button type="button" className="wallet-button" {...rest}>
      <NavigationEmblem icon={label} />
      {label}
    </button>
  )
}

interface ActionFormProps extends Pick<LinkedActionProps, 'purses' | 'isLocked' | 'onStart' | 'onDone'> {
  /**
   * The id picks the form, and the other fields, such as the purse or the holding, become its
   * first values.
   */
  action: StartedAction
}

/**
 * Here isLocked means that the seat isn't the DM's, not that the turn is somebody else's. A DM
 * whose turn ends therefore keeps the form and reads the notice above it, while a player who asks
 * for a direct action gets the sentence. The started values are spread last, so they win over a
 * shared prop of the same name.
 */
function ActionForm({ action: { id, ...started }, ...rest }: ActionFormProps) {
  const { Form, direct } = partyActions[id]
  if (direct && rest.isLocked) return <p>{sharedEdits}</p>
  return (
    <>
      {/* The turn may end while the form is filled in: what is there stays. */}
      <TurnNotice />
      <Form {...rest} {...started} />
    </>
  )
}
