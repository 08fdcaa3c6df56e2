import { type ReactNode, useCallback, useMemo, useRef, useState } from 'react'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { useOpenSheet } from '#ledger/sheets/use-open-sheet.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { RollLog } from '#shell/dice/roll-log.tsx'
import { SaveBar } from '#shell/drafts/save-bar.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { DiceTray } from '../rolls/dice-tray.tsx'
import { SheetRolls } from '../rolls/sheet-rolls.tsx'
import type { EditSection } from './edit/edit-sections.ts'
import { EditView } from './edit/edit-view.tsx'
import { PlayView } from './play/play-view.tsx'
import { SheetHead, type SheetMode } from './sheet-head.tsx'
import { RollingContext } from './sheet-roll.tsx'
import { SheetTools } from './sheet-tools.tsx'
import './sheet.css'

interface SheetViewProps {
  open: OpenSheet
  crumbs?: ReactNode
  onLibrary?: (() => void) | undefined
}

const unsavedText = 'Unsaved changes — save before rolling'
const importedText = 'Imported draft ready. Review each tab, then Save character. Restricted fields were preserved.'

/** One character's sheet: what is played from at the table, and all its fields. */
function SheetView({ open, crumbs, onLibrary }: SheetViewProps) {
  const { sheet, isEditable, isDirty, isSaving, error, notice, change, changeHitPoints, save } = open
  const [mode, setMode] = useState<SheetMode>('play')
  const [section, setSection] = useState<EditSection>('combat')
  const [hasTools, showTools] = useState(false)
  useDraftGuard(isDirty, 'character')

  // A hit point is saved at once: the bar would come and go with every tap, and the page would jump with it.
  const [isAsking, setAsking] = useState(false)
  if (!isSaving && isAsking !== isDirty) setAsking(isDirty)
  const [told, setTold] = useState<'saved' | 'imported'>()
  const tap = useCallback(
    (by: 1 | -1) => {
      setTold((now) => (now === 'saved' ? undefined : now))
      changeHitPoints(by)
    },
    [changeHitPoints],
  )
  const savedText = isEditable ? 'Saved character' : 'DM read-only view'

  const edit = useCallback((at: EditSection) => {
    setSection(at)
    setMode('edit')
  }, [])
  const setLevel = useCallback(
    (level: number) => {
      change({ level })
      edit('details')
    },
    [change, edit],
  )
  const openTools = useCallback(() => showTools(true), [])

  const tray = useRef<HTMLElement>(null)
  const goToTray = useCallback(() => {
    tray.current?.focus({ preventScroll: true })
    const isStill = window.matchMedia('(prefers-reduced-motion: reduce)').matches
    tray.current?.scrollIntoView({ behavior: isStill ? 'instant' : 'smooth', block: 'start' })
  }, [])
  useAddressed('dice')
  const [rolls, setRolls] = useState({ count: 0, last: '' })
  const rolling = {
    open,
    isDisabled: isDirty || isSaving,
    onRoll: useCallback((last: string) => setRolls(({ count }) => ({ count: count + 1, last })), []),
  }
  const diceTray = (
    <section ref={tray} id="dice" tabIndex={-1} aria-label="Dice tray" className="edit-group sheet-dice">
      <h3 className="caps">Dice tray</h3>
      <DiceTray {...rolling} />
    </section>
  )
  const rollLog = useMemo(() => <RollLog id={open.id} refresh={rolls.count} />, [open.id, rolls.count])

  return (
    <SheetRolls>
      <RollingContext value={rolling}>
        <SheetHead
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
          isLocked={open.isLocked}
          canEditLevel={open.mayChange('level')}
          mode={mode}
          status={isAsking ? '' : savedText}
          onMode={setMode}
          onLevel={setLevel}
          onTools={openTools}
        />
        <p role="status" className="read-aloud">
          {isAsking ? unsavedText : savedText}
        </p>
        {isAsking && (
          <SaveBar
            status={unsavedText}
            label="Save character"
            isSaving={isSaving}
            error={error}
            onSave={() => {
              setTold('saved')
              void save()
            }}
          />
        )}
        <p role="status" className="sheet-notice">
          {told === 'saved' && notice}
          {told === 'imported' && isAsking && importedText}
        </p>
        {mode === 'play' ? (
          <PlayView
            open={open}
            lastRoll={rolls.last}
            tray={diceTray}
            log={rollLog}
            onHitPoints={tap}
            onEdit={edit}
            onTray={goToTray}
          />
        ) : (
          <div className="content edit">
            <EditView open={open} section={section} onSection={setSection} />
            <div className="edit-columns edit-dice">
              {diceTray}
              {rollLog}
            </div>
          </div>
        )}
        <SheetTools
          open={open}
          isShown={hasTools}
          onShow={showTools}
          onImported={() => {
            setTold('imported')
            setMode('edit')
          }}
          onLibrary={onLibrary}
        />
      </RollingContext>
    </SheetRolls>
  )
}

interface PlaySheetProps extends Omit<SheetViewProps, 'open'> {
  purseId: string
}

export function PlaySheet({ purseId, ...rest }: PlaySheetProps) {
  const open = useOpenSheet(purseId)
  return open && <SheetView open={open} {...rest} />
}
