import type { ReactNode } from 'react'
import { Button } from '#ui/controls/button.tsx'
import { SidePanel } from './side-panel.tsx'

interface ToolOptionsProps {
  /** The tool's name. */
  title: string
  /** Puts the tool away. */
  onCancel: () => void
  onClose: () => void
  children: ReactNode
}

/** What can be chosen for the tool in hand. */
export function ToolOptions({ title, onCancel, onClose, children }: ToolOptionsProps) {
  const cancel = (
    <Button variant="secondary" onClick={onCancel}>
      Cancel tool
    </Button>
  )
  return (
    <SidePanel
      id="map-tool-options"
      title={title}
      closeLabel="Close tool options"
      onClose={onClose}
      className="map-tool-options"
      footer={cancel}
    >
      {children}
    </SidePanel>
  )
}
