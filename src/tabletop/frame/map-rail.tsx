import { ChevronsRight, Ellipsis, type LucideIcon } from 'lucide-react'
import { useId, useRef, useState } from 'react'
import { groupBy } from '#model/base/group-by.ts'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { useMapToolLayout } from './tool-layout.ts'
import { useClosing } from './use-closing.ts'
import { useNameTips } from './use-name-tips.tsx'
import { useRovingTools } from './use-roving-tools.ts'

export interface RailTool {
  id: string
  /** The tools with the same caption stand together. */
  group: string
  label: string
  /** Where the visible name is another one. */
  name?: string | undefined
  /** As it is shown: "V", "⇧P". */
  shortcut?: string | undefined
  /** As it is announced: "V", "Shift+P". */
  keys?: string | undefined
  icon: LucideIcon
  pressed?: boolean | undefined
  expanded?: boolean | undefined
  /** The id of what it opens. */
  controls?: string | undefined
  /** A figure, or "●" for something that goes on. */
  badge?: string | number | undefined
  badgeLabel?: string | undefined
  disabled?: boolean | undefined
  onClick: () => void
}

interface MapToolbarProps {
  label: string
  tools: readonly RailTool[]
  id?: string
}

/** Tools in a row, with one tab stop: arrow keys walk along. What a tool is called appears beside it. */
function MapToolbar({ label, tools, id }: MapToolbarProps) {
  const orientation = useMapToolLayout() === 'phone' ? 'horizontal' : 'vertical'
  const { toolbar, walk, note } = useRovingTools(orientation, tools.find(({ expanded }) => expanded)?.id)
  const { tip, handlers } = useNameTips()
  return (
    <>
      {/* oxlint-disable-next-line jsx-a11y/interactive-supports-focus -- its tools have the focus */}
      <div
        ref={toolbar}
        id={id}
        className="map-rail"
        role="toolbar"
        aria-label={label}
        aria-orientation={orientation}
        onKeyDown={walk}
        onFocusCapture={note}
        // Where the rail lies flat, a mouse has no other way to its end.
        onWheel={({ currentTarget, deltaY }) => currentTarget.scrollBy(deltaY, 0)}
        {...handlers}
      >
        {Array.from(
          groupBy(tools, ({ group }) => group),
          ([caption, members]) => (
            <div key={caption} className="map-tools" role={caption && 'group'} aria-label={caption || undefined}>
              {caption && (
                <span className="caps" aria-hidden>
                  {caption}
                </span>
              )}
              {members.map((tool) => (
                <MapToolButton key={tool.id} {...tool} />
              ))}
            </div>
          ),
        )}
      </div>
      {tip}
    </>
  )
}

function MapToolButton(tool: RailTool) {
  const { id, label, name = label, shortcut, keys, icon: Icon, pressed, expanded, controls, disabled, onClick } = tool
  const badgeId = useId()
  return (
    <button
      type="button"
      className="map-tool"
      data-tool={id}
      data-tip={shortcut ? `${name} · ${shortcut}` : name}
      aria-label={label}
      aria-keyshortcuts={keys}
      aria-describedby={tool.badge === undefined ? undefined : badgeId}
      aria-pressed={pressed}
      aria-expanded={expanded}
      aria-controls={expanded ? controls : undefined}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon className="ico" aria-hidden />
      <span className="map-tool-name">{name}</span>
      <ToolBadge {...tool} id={badgeId} />
      {/* Speech control looks for the words that are seen: the key is none of them. */}
      {shortcut && <kbd aria-hidden data-keys={shortcut} />}
    </button>
  )
}

function ToolBadge({ id, badge = '', badgeLabel }: Pick<RailTool, 'id' | 'badge' | 'badgeLabel'>) {
  if (badge === '') return null
  // Like the key, a figure is no part of what the tool is called.
  if (badge !== '●') return <span id={id} className="count" data-count={badge} role="img" aria-label={badgeLabel} />
  return <span id={id} className="map-tool-live" role="img" aria-label={badgeLabel} />
}

/** What a low window has no height for stands behind "More tools". */
const spareGroups = new Set(['Table', 'View'])
const moreId = 'map-rail-overflow'

/** Everybody's tools. The button at its end folds them away. */
export function PlayRail({ tools }: { tools: readonly RailTool[] }) {
  const [isShown, setShown] = useState(true)
  const [isMoreOpen, setMoreOpen] = useState(false)
  const isShort = useMapToolLayout() === 'short'
  const spare = isShort ? tools.filter(({ group }) => spareGroups.has(group)) : []
  const kept = tools.filter((tool) => !spare.includes(tool))
  const more: RailTool = {
    id: 'more',
    group: '',
    label: 'More tools',
    icon: Ellipsis,
    expanded: isMoreOpen,
    controls: moreId,
    onClick: () => setMoreOpen(!isMoreOpen),
  }
  return (
    <div className="map-play" data-folded={!isShown || undefined}>
      {isShown && <MapToolbar label="Map tools" tools={spare.length > 0 ? [...kept, more] : kept} />}
      {isShown && isMoreOpen && spare.length > 0 && <MoreTools tools={spare} close={() => setMoreOpen(false)} />}
      <IconButton
        className="map-fold"
        label="Map tools hotbar"
        title={isShown ? 'Collapse map tools' : 'Show map tools'}
        aria-expanded={isShown}
        onClick={() => setShown(!isShown)}
      >
        <ChevronsRight className="ico" aria-hidden />
      </IconButton>
    </div>
  )
}

/** It lies where panels open, so it goes with whatever is pressed next. */
function MoreTools({ tools, close }: { tools: readonly RailTool[]; close: () => void }) {
  const menu = useRef<HTMLDivElement>(null)
  useClosing(menu, '[data-tool="more"]', close)
  const closing = tools.map((tool) => ({
    ...tool,
    onClick() {
      close()
      tool.onClick()
    },
  }))
  return (
    <div ref={menu} className="map-more">
      <MapToolbar id={moreId} label="More tools" tools={closing} />
    </div>
  )
}

/** The DM's tools, which set the map up. */
export function SetupBar({ tools }: { tools: readonly RailTool[] }) {
  return (
    <div className="map-setup">
      <MapToolbar label="Map setup" tools={tools} />
    </div>
  )
}
