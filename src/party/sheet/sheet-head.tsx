/*
 * Draws the top of a character's screen: who it is, the switch between playing and editing, the
 * state of saving and locking, and a notice when a higher level is within reach. What may be done
 * is decided by the parent and arrives as flags; here they only choose between texts, icons and
 * buttons. A new mode, a new level and the wish for tools go back through callbacks, so nothing on
 * the sheet changes here.
 */
import { clsx } from 'clsx'
import { Check, Eye, Lock, Wrench } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { formatCount } from '#model/base/money/money-text.ts'
import { toast } from '#platform/toasts.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { readyLevel } from '#model/rules/characters/experience.ts'
import { useBetweenSessions } from '#shell/drafts/use-between-sessions.ts'
import { SceneDrawing } from '#shell/scenery/scene-drawing.tsx'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { Person } from '#ui/icons/person.tsx'

export type SheetMode = 'play' | 'edit'

/**
 * Said alone between sessions. Otherwise `openText` follows it, since what that promises holds
 * only while a session is open.
 */
const lockText = 'Character editing is locked by the DM.'
const openText = 'Rolls, health, resources, equipped items and consumption remain available.'

/**
 * The fields of the sheet that the head needs. Taking these instead of the whole sheet lets `memo`
 * skip drawing when, say, hit points change.
 */
type Shown = 'name' | 'portrait' | 'level' | 'xp' | 'milestoneLevel' | 'edition' | 'species' | 'classes' | 'background'

interface SheetHeadProps extends Pick<CharacterSheet, Shown> {
  /** Where the character plays, if that isn't the open campaign: another one may have a namesake. */
  elsewhere: string | undefined
  /** Leads back to where the screen belongs. */
  crumbs: ReactNode
  isEditable: boolean
  isLocked: boolean
  /** Nobody can play from it yet. */
  isUnfinished: boolean
  /**
   * Decides only what the level notice offers, a button or the advice to ask. Whether the notice
   * can appear at all hangs on `isEditable`.
   */
  canEditLevel: boolean
  mode: SheetMode
  /** Whether the sheet is saved, for as long as nothing waits. */
  status: string
  onMode: (mode: SheetMode) => void
  onLevel: (level: number) => void
  onTools: () => void
}

/** Who it is. */
export const SheetHead = memo(function SheetHead(props: SheetHeadProps) {
  // `xp` and `milestoneLevel` aren't taken out here, but they are needed: `LevelUpNotice` gets the
  // props as its sheet and reads them there.
  const { elsewhere, crumbs, name, portrait, level, edition, species, classes, background } = props
  const { isEditable, isLocked, isUnfinished, canEditLevel, mode, status, onMode, onLevel, onTools } = props
  // Missing parts leave no stray dots: a species and a background without a class give “Elf ·
  // Sage”. If all three are empty, so is the result, and a hint takes its place.
  const about = [species, classes, background].filter(Boolean).join(' · ')
  const lock = useBetweenSessions() ? lockText : `${lockText} ${openText}`
  // The icon is enough for whoever only plays, unless there is nothing to play from.
  const isLockTold = isLocked && (mode === 'edit' || isUnfinished)
  // A locked sheet says so in one of two ways, never both: as a paragraph under the head when
  // `isLockTold`, or else as an icon that shows the same text in a toast when pressed. For an
  // unfinished sheet the paragraph says what to ask for instead of what remains available.
  return (
    <>
      <div className="place bearer-place">
        {crumbs && <SceneDrawing />}
        {crumbs}
        <div className="bearer">
          <span role="img" aria-label="Character portrait">
            <Person name={name} portrait={portrait} />
          </span>
          <div>
            <p className="caps hint">
              {elsewhere && `${elsewhere} · `}LEVEL {level} · {edition}
            </p>
            <h2 className="title">{name}</h2>
            <p className={clsx('small hint', about && 'bearer-about')}>
              {about || (isEditable && !isLocked ? 'Build your adventurer in Character details.' : 'No class yet')}
            </p>
          </div>
          <Button variant="secondary" className="as-icon" aria-haspopup="dialog" onClick={onTools}>
            <Wrench className="ico" aria-hidden /> <span>Sheet tools</span>
          </Button>
        </div>
        {isEditable && <LevelUpNotice sheet={props} canEditLevel={canEditLevel} onLevel={onLevel} />}
        <div className="ground bearer-ground">
          <SegmentedControl
            label="Sheet mode"
            value={mode}
            onChange={onMode}
            options={{ play: 'Play sheet', edit: 'Edit sheet' }}
          />
          {isLocked && !isLockTold && (
            <IconButton label={lock} title={lock} onClick={() => toast(lock)}>
              <Lock className="ico" aria-hidden />
            </IconButton>
          )}
          {status && (
            <p aria-hidden className="bearer-saved">
              {isEditable ? <Check className="ico" /> : <Eye className="ico" />} {status}
            </p>
          )}
        </div>
      </div>
      {isLockTold && (
        <p className="content bearer-lock small">
          {isUnfinished
            ? 'This sheet isn’t finished, and it is locked. Ask your DM to allow character editing, then fill in the rest.'
            : lock}
        </p>
      )}
    </>
  )
})

interface LevelUpNoticeProps {
  sheet: Pick<CharacterSheet, 'level' | 'xp' | 'milestoneLevel'>
  canEditLevel: boolean
  onLevel: (level: number) => void
}

/** Nothing rises by itself: the level is set by whoever may. */
function LevelUpNotice({ sheet, canEditLevel, onLevel }: LevelUpNoticeProps) {
  // A sheet without experience or milestone counts as 0 in both, so the reason below can compare
  // and print them.
  const { level, xp = 0, milestoneLevel = 0 } = sheet
  const ready = readyLevel(sheet)
  // `null` means that no higher level is ready, and the notice disappears.
  if (ready === null) return null
  // The milestone is named first if it alone would be enough. With level 5 ready, a milestone of 5
  // is the reason; with a milestone of 3 it is the experience.
  const reason = milestoneLevel >= ready ? 'A milestone was reached.' : `${formatCount(xp)} XP reaches level ${ready}.`
  // The button passes on the level that is ready, not one more than the present one. Without the
  // right to edit, advice stands in its place.
  return (
    <div role="status" className="level-up-notice">
      <p>
        <strong>Ready to level up</strong> {reason} The sheet stays at level {level} until you change it; HP,
        proficiency, spells and features don't change automatically.
      </p>
      {canEditLevel ? (
        <Button variant="secondary" onClick={() => onLevel(ready)}>
          Set level to {ready} (review, then save)
        </Button>
      ) : (
        <p>Ask the DM to open editing for the level.</p>
      )}
    </div>
  )
}
