/*
 * Shows one character's sheet as a play view or an edit view, over data that comes from one of two
 * sources. PlaySheet picks by id between a party sheet and an account sheet; each gets an
 * OpenSheet from its own hook and hands it to the shared SheetView. SheetView reads values from
 * that object and sends changes back through its functions, while mode, section and notices are
 * local state. Switching mode in the head, switching section and saving each ask reportFault about
 * the edit fields first. One rolling value, passed by context and to the dice tray, marks rolls as
 * disabled while written changes wait or a save runs.
 */
import { type ComponentProps, type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { SheetCampaign } from '#contract/accounts/sheets.ts'
import { useAccountSheet } from '#ledger/sheets/account-sheet.ts'
import type { DeviceSheetCampaign } from '#ledger/sheets/assign-sheet.ts'
import { isPartySheet, type OpenSheet, partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { useOpenSheet } from '#ledger/sheets/use-open-sheet.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { reportFailure } from '#ledger/run.ts'
import { copyText } from '#platform/copy-text.ts'
import { useBetweenTaps } from '#platform/use-between-taps.ts'
import { campaignsToldApart } from '#rooms/campaigns-told-apart.ts'
import { findById } from '#model/base/index-of-id.ts'
import { isUnnamedCharacter } from '#model/records/characters/blank-sheet.ts'
import { sheetPermissionKeys } from '#model/records/characters/sheet-permissions.ts'
import { isBlankSheet, isUnfinishedSheet } from '#model/rules/characters/character-sheet-view.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { RollLog } from '#shell/dice/roll-log.tsx'
import { BroughtBack } from '#shell/drafts/draft-notice.tsx'
import { SaveBar } from '#shell/drafts/save-bar.tsx'
import { useBetweenSessions } from '#shell/drafts/use-between-sessions.ts'
import { Button } from '#ui/controls/button.tsx'
import { useBackLayer } from '#shell/back/use-back-layer.ts'
import { reportFault } from '#ui/controls/report-fault.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { DiceTray } from '../rolls/dice-tray.tsx'
import { SheetRolls } from '../rolls/sheet-rolls.tsx'
import { CampaignAssignment, UnassignButton } from './campaign-assignment.tsx'
import type { EditSection } from './edit/edit-sections.ts'
import { EditView } from './edit/edit-view.tsx'
import { PlayView } from './play/play-view.tsx'
import { PrintedSheet } from './printed-sheet.tsx'
import { SheetHead, type SheetMode } from './sheet-head.tsx'
import { RollingContext } from './sheet-roll.tsx'
import { ImportIntoSheet, SheetTools } from './sheet-tools.tsx'
import { withoutCampaign } from './use-sheet-library.ts'
import './sheet.css'

interface SheetViewProps {
  open: OpenSheet
  /** The campaign that the character plays in, if it isn't the open one. */
  elsewhere?: string | undefined
  /** What is wrong with where the character plays; it can't roll then. */
  alert?: string
  /** Mends that. */
  alertAction?: ReactNode
  /** Where an account's character plays, and where it could. */
  assignment?: ReactNode
  crumbs?: ReactNode
  onLibrary?: (() => void) | undefined
}

/**
 * Shown when something written is waiting, as opposed to hit points alone; rolling is disabled in
 * just the first of these two cases.
 */
const unsavedText = 'Unsaved changes — save before rolling'
const unsavedHitsText = 'Hit points not saved yet'
const importedText =
  'Imported draft ready. Review each tab, then Save character. Restricted fields were preserved. What was added here and isn’t in the file stays, as does all that is carried: take out what is gone.'

/** Whoever may enter only coins and goods still finds everything else closed, and has to read why. */
const ownFields = sheetPermissionKeys.filter((field) => field !== 'coins' && field !== 'equipment')

/** One character's sheet: what is played from at the table, and all its fields. */
function SheetView({ open, elsewhere, alert, alertAction, assignment, crumbs, onLibrary }: SheetViewProps) {
  const { sheet, isEditable, isDirty, isSaving, error, notice, change, spend, changeHitPoints, save } = open
  // Locked means the sheet is open for editing, yet none of the fields in ownFields may be
  // changed. Someone allowed only coins still counts as locked, while a pure reader doesn't,
  // because isEditable is false for them.
  const isLocked = isEditable && !ownFields.some(open.mayChange)
  // A new character is named before anything else.
  const [isUnnamed] = useState(isEditable && open.mayChange('name') && isUnnamedCharacter(sheet.name))
  // isUnnamed keeps its value from the first render, so typing the first letter of a name doesn't
  // throw the player out of edit mode or change how the back layer below behaves.
  const [mode, setMode] = useState<SheetMode>(isUnnamed ? 'edit' : 'play')
  const [section, setSection] = useState<EditSection>(isUnnamed ? 'details' : 'combat')
  // Going back from edit leads to play, except for a character that was unnamed at the start: it
  // began in edit, so there is no play view to return to.
  useBackLayer(mode === 'edit' && !isUnnamed, () => setMode('play'))
  const [hasTools, showTools] = useState(false)
  // The guard holds for unsaved changes or for text the DM has locked out, unless the sheet is
  // untouched. Both texts are joined by a line break, and an empty one is filtered out first. With
  // locked text alone isDirty is false, so isHeld is true.
  useDraftGuard(
    (isDirty || open.lockedOut !== '') && !open.isUntouched,
    'character',
    [open.written, open.lockedOut].filter(Boolean).join('\n'),
    undefined,
    // What the DM has locked waits until it is open again, and keeps nobody from the map.
    { giveUp: open.giveUp, wait: open.wait, isHeld: !isDirty },
  )
  const { openDraft } = open
  // Runs after the first render, and again whenever openDraft is a new function; an openDraft
  // rebuilt on each render would therefore run each time.
  useEffect(openDraft, [openDraft])

  // A hit point is saved at once: the bar would come and go with every tap, and the page would jump with it.
  const [isUnsaved, setUnsaved] = useState(false)
  // Setting state during render makes React render again at once, before anything is painted. The
  // comparison ends that loop. While a save runs the old value stands, so the bar doesn't vanish
  // if isDirty drops early, and it stays afterwards if the changes are still unsaved.
  if (!isSaving && isUnsaved !== isDirty) setUnsaved(isDirty)
  // Of two uses of one resource, the second would hit the one above it.
  const isAskingSoon = useBetweenTaps(isUnsaved)
  // Play mode takes the delayed value so that buttons don't move between two taps; in edit mode
  // the bar follows the change directly.
  const isAsking = mode === 'play' ? isAskingSoon : isUnsaved
  // Remembers which event the notice line speaks of. The render pairs 'saved' with isAsking being
  // false and 'imported' with it being true, so each message shows only in its own phase.
  const [told, setTold] = useState<'saved' | 'imported'>()
  /** What saves itself is no news of the last save. */
  const hush = useCallback(() => setTold((now) => (now === 'saved' ? undefined : now)), [])
  // The two callbacks below keep their identity between renders as long as the functions from open
  // do, which lets memoised children skip work.
  const tap = useCallback(
    (by: 1 | -1) => {
      hush()
      changeHitPoints(by)
    },
    [hush, changeHitPoints],
  )
  const spendOne = useCallback(
    (changes: Parameters<typeof spend>[0]) => {
      hush()
      spend(changes)
    },
    [hush, spend],
  )
  const isDm = useSeat().role === 'dm'
  const betweenSessions = useBetweenSessions()
  // The message between sessions wins when open.purse is set and there is one. The ?? passes over
  // null and undefined alone, and then the choice is between the general text and the one for hit
  // points.
  const asked = (open.purse && betweenSessions) ?? (open.isWritten ? unsavedText : unsavedHitsText)
  // An alert takes the DM's own wording away: with one, a DM who can't edit reads plain
  // 'Read-only'.
  const savedText = isEditable ? 'Saved character' : isDm && !alert ? 'DM read-only view' : 'Read-only'

  // Both states are set in one event, so React renders the chosen section together with the switch
  // to edit.
  const edit = useCallback((at: EditSection) => {
    setSection(at)
    setMode('edit')
  }, [])
  // “Rogue 2” tells the level, too. Which of several classes rises, only the player knows.
  const isToldByClass = open.mayChange('classes') && sheet.classes.match(/\d+/g)?.join() === String(sheet.level)
  // For 'Rogue 2' at level 2 the digits found are '2', which equals the level, so the text is kept
  // for rewriting. 'Fighter 3 / Rogue 2' at level 5 gives '3,2', which doesn't match, and classes
  // stays empty. Text without digits doesn't match either.
  const classes = isToldByClass ? sheet.classes : ''
  const setLevel = useCallback(
    (level: number) => {
      // An empty classes spreads nothing, so the level changes alone. Otherwise the single number
      // is replaced in the same change: going to level 3 turns 'Rogue 2' into 'Rogue 3', and the
      // two can't drift apart.
      change({ level, ...(classes && { classes: classes.replace(/\d+/, String(level)) }) })
      edit('details')
    },
    [change, edit, classes],
  )
  const openTools = useCallback(() => showTools(true), [])
  const lookThrough = () => {
    setTold('imported')
    setMode('edit')
  }

  // Attached to the edit view's wrapper, so it is null while the play view is shown.
  const fields = useRef<HTMLDivElement>(null)
  const tray = useRef<HTMLElement>(null)
  const goToTray = useCallback(() => {
    // The focus must not scroll, or the browser would jump there before the scroll below could run
    // smoothly. The section has tabIndex -1 so that it can take focus from code without becoming a
    // tab stop.
    tray.current?.focus({ preventScroll: true })
    const isStill = window.matchMedia('(prefers-reduced-motion: reduce)').matches
    tray.current?.scrollIntoView({ behavior: isStill ? 'instant' : 'smooth', block: 'start' })
  }, [])
  // The same word is the id of the tray's section below; change both together.
  useAddressed('dice')
  const [lastRoll, setLastRoll] = useState('')
  // Built anew on each render, so whatever reads the context renders again with SheetView. Hit
  // points that wait alone don't disable rolling, since isDisabled asks isWritten and not isDirty.
  const rolling = {
    open,
    isDisabled: open.isWritten || isSaving || Boolean(alert),
    onRoll: setLastRoll,
  }
  // Both modes place this one element, but just one of them is rendered at a time, which keeps the
  // id unique and the ref on a single node.
  const diceTray = (
    <section ref={tray} id="dice" tabIndex={-1} aria-label="Dice tray" className="edit-group sheet-dice">
      <h3 className="caps">Dice tray</h3>
      <DiceTray {...rolling} />
    </section>
  )
  // Without a purse the log belongs to the account. With one it belongs to the campaign, but
  // keeper stays falsy as long as open.holdings is.
  const keeper = open.purse ? open.holdings && 'campaign' : 'account'
  // React skips rendering an element that is the same object as before, so typing in the sheet
  // doesn't redraw the log from here.
  const rollLog = useMemo(() => <RollLog id={open.id} keeper={keeper} />, [open.id, keeper])

  return (
    <SheetRolls>
      <RollingContext value={rolling}>
        <SheetHead
          elsewhere={elsewhere}
          crumbs={crumbs}
          name={sheet.name}
          portrait={sheet.portrait}
          level={sheet.level}
          xp={sheet.xp}
          milestoneLevel={sheet.milestoneLevel}
          edition={sheet.edition}
          species={sheet.species}
          classes={sheet.classes}
          background={sheet.background}
          isEditable={isEditable}
          isLocked={isLocked}
          isUnfinished={isUnfinishedSheet(sheet)}
          canEditLevel={open.mayChange('level')}
          mode={mode}
          status={isAsking ? '' : savedText}
          onMode={(next) => reportFault(fields.current) || setMode(next)}
          onLevel={setLevel}
          onTools={openTools}
        />
        <p role="status" className="read-aloud">
          {/* What is told of the save below is heard once. */}
          {isAsking ? asked : !(told === 'saved' && notice) && savedText}
        </p>
        {isAsking && !open.isLost && (
          <SaveBar
            status={asked}
            label="Save character"
            isSaving={isSaving}
            error={error}
            onDecide={open.isClashing ? open.decide : undefined}
            onSave={() => {
              // A fault in the fields stops the save before told changes. After that told is set
              // ahead of the save, but its notice waits until isAsking is false.
              if (reportFault(fields.current)) return
              setTold('saved')
              void save()
            }}
          />
        )}
        {isAsking && open.isBroughtBack && (
          <div className="content">
            <BroughtBack onDiscard={open.discard} />
          </div>
        )}
        {alert && (
          // Whoever writes far down in a sheet that is gone sees it there.
          <div className={open.isLost ? 'save-bar' : 'content'}>
            <div className="grid justify-items-start gap-3">
              <ErrorLine>{alert}</ErrorLine>
              {alertAction}
            </div>
          </div>
        )}
        {open.lockedOut && (
          <div className="content grid justify-items-start gap-3">
            <p role="status">
              The DM has locked this part of the sheet. What you wrote waits here until they allow character editing
              again, in the character’s menu on their Party screen.
            </p>
            <blockquote className="slip small whitespace-pre-line" data-tone="paper">
              {open.lockedOut}
            </blockquote>
            <CopyWritten text={open.lockedOut} />
          </div>
        )}
        {mode === 'play' && isEditable && !isLocked && isBlankSheet(sheet) && (
          <div className="content">
            <ImportIntoSheet open={open} label="Import a PDF, scan or photo" onImported={lookThrough} />
          </div>
        )}
        <p role="status" className="sheet-notice">
          {told === 'saved' && !isAsking && notice}
          {told === 'imported' && isAsking && importedText}
        </p>
        {mode === 'play' ? (
          <PlayView
            open={open}
            lastRoll={lastRoll}
            tray={diceTray}
            log={rollLog}
            onHitPoints={tap}
            onSpend={spendOne}
            onEdit={edit}
            onTray={goToTray}
          />
        ) : (
          <div ref={fields} className="content edit">
            <EditView
              open={open}
              section={section}
              onSection={(next) => reportFault(fields.current) || setSection(next)}
              assignment={assignment}
            />
            <div className="edit-columns edit-dice">
              {diceTray}
              {rollLog}
            </div>
          </div>
        )}
        <PrintedSheet sheet={sheet} />
        <SheetTools open={open} isShown={hasTools} onShow={showTools} onImported={lookThrough} onLibrary={onLibrary} />
      </RollingContext>
    </SheetRolls>
  )
}

interface PlaySheetProps extends Pick<SheetViewProps, 'crumbs' | 'onLibrary'> {
  /** The sheet's. */
  id: string
  /** The character's name, when it was open here and is among the characters no more. */
  gone?: string | undefined
  /** The account's character that a campaign's plays. */
  profileId?: string | undefined
  /** Where characters of the account can play. */
  campaigns?: readonly SheetCampaign[]
  device?: DeviceSheetCampaign | undefined
}

/** The sheet of a character, wherever it is kept. */
export function PlaySheet(props: PlaySheetProps) {
  // The two kinds call different hooks, and hooks must run in the same order on each render, so
  // each kind is a component of its own. Moving from one kind to the other mounts a fresh sheet
  // and drops its local state.
  return isPartySheet(props.id) ? <PartySheet {...props} /> : <AccountSheet {...props} />
}

function PartySheet({ id, gone, profileId, campaigns = [], device, ...rest }: PlaySheetProps) {
  // Cuts off as many characters as partySheetId adds to an empty id. This holds only while that
  // function puts its mark in front of the id.
  const open = useOpenSheet(id.slice(partySheetId('').length))
  // Without a sheet the crumbs still give a way onward. The status line stays in the page even
  // when gone is missing, and is then empty.
  if (!open)
    return (
      <div className="place">
        {rest.crumbs}
        <p role="status">{gone && `${gone} isn’t here any more. Choose another character to go on.`}</p>
      </div>
    )
  const assignment = profileId && <ProfileAssignment {...{ profileId, open, campaigns, device }} />
  // A lost sheet falls through to the version with an alert, which also disables rolling and drops
  // the assignment. It still has open, so the written text can be shown and copied.
  if (!open.isLost) return <SheetView {...rest} open={open} assignment={assignment} />
  const { name } = open.sheet
  return (
    <SheetView
      {...rest}
      open={open}
      alert={`The DM has removed ${name}, or given the character to somebody else. What you wrote isn’t saved: copy it to keep it.`}
      alertAction={<CopyWritten text={open.written} />}
    />
  )
}

function CopyWritten({ text }: { text: string }) {
  const [isCopied, setCopied] = useState(false)
  // The label changes only after the copy has succeeded; if copyText rejects, setCopied isn't
  // reached and reportFailure deals with the error.
  const copy = async () => {
    await copyText(text)
    setCopied(true)
  }
  return (
    <Button variant="secondary" onClick={() => void reportFailure(copy)}>
      {isCopied ? 'Copied' : 'Copy what you wrote'}
    </Button>
  )
}

interface ProfileAssignmentProps extends Omit<ComponentProps<typeof CampaignAssignment>, 'detail'> {
  profileId: string
}

/** The way out of the campaign, for a character that came from the account. */
function ProfileAssignment({ profileId, ...rest }: ProfileAssignmentProps) {
  // The account's own record is loaded beside the party sheet, since the assignment controls need
  // its detail; until it arrives nothing is rendered.
  const { detail } = useAccountSheet(profileId)
  return detail && <CampaignAssignment {...rest} detail={detail} />
}

function AccountSheet({ id, campaigns = [], device, ...rest }: PlaySheetProps) {
  const { detail, open, fault, reload } = useAccountSheet(id)
  const isSeated = useSeat().purseIds.length > 0
  // Covers both loading and a first load that failed, where a retry is offered. Once detail and
  // open exist, a later fault appears above the sheet instead of replacing it.
  if (!detail || !open)
    return (
      <div className="content">
        {rest.crumbs}
        {fault ? (
          <>
            <ErrorLine>{fault}</ErrorLine>
            <Button variant="secondary" onClick={() => void reload()}>
              Retry character sheet
            </Button>
          </>
        ) : (
          <p role="status">Loading character…</p>
        )}
      </div>
    )
  const { assignmentError, campaign } = detail
  // Names are told apart over the whole list before the lookup, so the one shown in the head is
  // the one that differs from its namesakes. A character without a campaign skips the lookup.
  const playedIn = campaign && findById(campaignsToldApart(campaigns), campaign.code)
  return (
    <>
      {fault && (
        <div className="content">
          <ErrorLine>{fault}</ErrorLine>
        </div>
      )}
      <SheetView
        {...rest}
        open={open}
        elsewhere={playedIn?.name ?? (isSeated ? withoutCampaign : undefined)}
        alert={assignmentError && `${assignmentError} Unassign the character to continue standalone play.`}
        alertAction={<UnassignButton detail={detail} device={device} />}
        assignment={
          !id.startsWith('campaign:') && (
            <CampaignAssignment detail={detail} open={open} campaigns={campaigns} device={device} />
          )
        }
      />
    </>
  )
}
