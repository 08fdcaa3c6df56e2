/*
 * Draws a character sheet for use during a session: vital figures on top, then a tabbed panel for
 * acting, a column of things that run out, and the log. Apart from the chosen tab it holds no
 * state of its own: values come in through `open`, and presses go out through the callbacks. Using
 * a resource or a slot builds the changed list here and hands it to `onSpend`, after which the new
 * sheet has to come back through `open` to be seen. The memoized children rely on those handlers
 * staying the same between renders.
 */
import { type ReactNode, useCallback, useId, useState } from 'react'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { useFinanceReadiness } from '#ledger/use-finance-readiness.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { initiativeBonus, spellNumbers } from '#model/rules/characters/trained-bonus.ts'
import { useIsOnline } from '#platform/online-status.ts'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { useSplitView } from '#shell/panes/split-view.ts'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { type TabItem, tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import type { EditSection } from '../edit/edit-sections.ts'
import { ActionsPanel, SkillsPanel, SpellsPanel } from './play-panels.tsx'
import { Resources, SpellSlots } from './stores.tsx'
import { Vitals } from './vitals.tsx'
import './play.css'

/**
 * A new section needs an entry in `sections` and its own branch in the tab panel below, or its
 * panel stays empty.
 */
type PlaySection = 'actions' | 'spells' | 'skills'

const sections: readonly TabItem<PlaySection>[] = [
  { id: 'actions', label: 'Actions' },
  { id: 'spells', label: 'Spells' },
  { id: 'skills', label: 'Skills' },
]

interface PlayViewProps {
  open: OpenSheet
  /** The last roll and its total. */
  lastRoll: string
  tray: ReactNode
  log: ReactNode
  onHitPoints: (by: 1 | -1) => void
  onSpend: OpenSheet['spend']
  onEdit: (section: EditSection) => void
  onTray: () => void
}

/** The sheet at the table. Each part is given only what it shows, so that a hit point draws only hit points again. */
export function PlayView({ open, lastRoll, tray, log, onHitPoints, onSpend, onEdit, onTray }: PlayViewProps) {
  const { sheet, isEditable, isDirty, isSaving } = open
  const { resources, slots, scores } = sheet
  const { locked } = useFinanceReadiness()
  const { joined } = useRoomLink()
  const isOnline = useIsOnline()
  // Applies only to a sheet with a purse. Offline in a joined room, a sheet whose `purse` is
  // undefined still isn't paused.
  const isPaused = (locked || (joined && !isOnline)) && open.purse !== undefined
  const [section, setSection] = useState<PlaySection>('actions')
  const id = useId()
  // Sends the whole list with one row lowered: using row 0 of two stores at 3 and 1 gives 2 and 1.
  // There is no floor here; `Resources` turns its button off at zero instead.
  const use = useCallback(
    (index: number) =>
      onSpend({
        resources: resources.map((store, at) => (at === index ? { ...store, current: store.current - 1 } : store)),
      }),
    [onSpend, resources],
  )
  // Slots count upwards in `used`, unlike resources, which count down in `current`. The index is a
  // place in the full list, including rows that `SpellSlots` doesn't draw.
  const cast = useCallback(
    (index: number) =>
      onSpend({ slots: slots.map((slot, at) => (at === index ? { ...slot, used: slot.used + 1 } : slot)) }),
    [onSpend, slots],
  )
  // In one column, all that a cleric knows would lie between the tab and what each spell costs. The navigation takes the
  // room for a second one from tablets, and a second pane from anybody.
  const isNarrow = useMediaQuery('(width < 78.75rem)')
  const { open: isBeside } = useSplitView()
  // With no slots at all, the group stays in the stores column, where its link for managing them
  // can still be reached.
  const areSlotsAbove = (isNarrow || isBeside) && section === 'spells' && slots.length > 0
  // Made once and placed in one of two spots, never both: its heading and descriptions have fixed
  // ids, which would otherwise occur twice in the page.
  const spellSlots = <SpellSlots slots={slots} isEditable={isEditable} onUse={cast} onEdit={onEdit} />
  // `lastRoll` is cut at its last space, so the total must be the last word: “Roll Stealth 17”
  // shows “Stealth” and the figure 17, with “Roll” left for screen readers. A sheet with 0 of 0
  // hit points counts as not set up rather than down, hence the check of `maxHp` beside `hp ===
  // 0`.
  return (
    <div className="play">
      <Vitals
        name={sheet.name}
        hp={sheet.hp}
        maxHp={sheet.maxHp}
        tempHp={sheet.tempHp}
        ac={sheet.ac}
        speed={sheet.speed}
        conditions={sheet.conditions}
        isEditable={isEditable}
        isDirty={isDirty && !isSaving}
        isPaused={isPaused}
        onHitPoints={onHitPoints}
        onEdit={onEdit}
      />
      <div className="play-columns">
        <section className="play-acts" aria-label="Play">
          <div className="play-head">
            <Tabs label="Play sections" prefix={id} tabs={sections} current={section} onChange={setSection} />
            <LinkButton onClick={onTray}>
              Jump to dice tray <span className="arrow arrow--down">↓</span>
            </LinkButton>
            <p className="play-last">
              {lastRoll && (
                <>
                  <span>
                    Last roll · {lastRoll.startsWith('Roll ') && <span className="read-aloud">Roll </span>}
                    {lastRoll.slice(0, lastRoll.lastIndexOf(' ')).replace(/^Roll /, '')}
                  </span>{' '}
                  <strong className="figure">{lastRoll.slice(lastRoll.lastIndexOf(' ') + 1)}</strong>
                </>
              )}
            </p>
            <LinkButton className="play-details" onClick={() => onEdit('details')}>
              Details
            </LinkButton>
          </div>
          <div {...tabPanel(id, section)}>
            {section === 'actions' && (
              <ActionsPanel
                attacks={sheet.attacks}
                initiative={initiativeBonus(sheet)}
                isDown={sheet.hp === 0 && sheet.maxHp > 0}
                mayAdd={open.mayChange('attacks')}
              />
            )}
            {areSlotsAbove && <div className="mb-4">{spellSlots}</div>}
            {section === 'spells' && (
              <SpellsPanel
                spells={sheet.spells}
                spellAbility={sheet.spellAbility}
                classes={sheet.classes}
                {...spellNumbers(sheet)}
                mayAdd={open.mayChange('spells')}
              />
            )}
            {section === 'skills' && (
              <SkillsPanel scores={scores} proficiency={sheet.proficiency} saves={sheet.saves} skills={sheet.skills} />
            )}
          </div>
        </section>
        <div className="play-stores">
          <Resources resources={resources} isEditable={isEditable} onUse={use} onEdit={onEdit} />
          {!areSlotsAbove && spellSlots}
          <TextLink href="#dice" onClick={onTray}>
            Roll dice / manual result
          </TextLink>
          {tray}
        </div>
        <div className="play-log">{log}</div>
      </div>
    </div>
  )
}
