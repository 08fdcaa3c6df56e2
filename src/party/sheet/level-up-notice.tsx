/*
 * Shows a status notice while readyLevel gives a level for the sheet, and renders nothing when it
 * gives null. Whoever may edit the level gets a button that hands the ready level to onLevel;
 * anybody else is told to ask the DM.
 */
import { formatCount } from '#model/base/money/money-text.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { readyLevel } from '#model/rules/characters/experience.ts'
import { Button } from '#ui/controls/button.tsx'

interface LevelUpNoticeProps {
  sheet: Pick<CharacterSheet, 'level' | 'xp' | 'milestoneLevel'>
  canEditLevel: boolean
  onLevel: (level: number) => void
}

/** Nothing rises by itself: the level is set by whoever may. */
export function LevelUpNotice({ sheet, canEditLevel, onLevel }: LevelUpNoticeProps) {
  const { level, xp = 0, milestoneLevel = 0 } = sheet
  const ready = readyLevel(sheet)
  if (ready === null) return null
  // A milestone takes precedence over experience points as the reason: with milestoneLevel 5 and
  // ready 5, the points go unmentioned even if they reach level 5 as well.
  const reason = milestoneLevel >= ready ? 'A milestone was reached.' : `${formatCount(xp)} XP reaches level ${ready}.`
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
