import { type ComponentType, createContext, useContext } from 'react'

export interface SlotDialogProps {
  onClose: () => void
}

export interface ManagementDialogProps extends SlotDialogProps {
  onRoleChange: () => void
}

/**
 * What other parts of the application put into the frame; `src/app/` fills these in, so that the frame knows none of
 * them. Without its part, a control isn't drawn.
 */
export interface ShellSlots {
  /** Chooses among the campaigns of this device. */
  CampaignSwitcher?: ComponentType<SlotDialogProps>
  /** Settings, permissions and help, two presses away from every screen. */
  ManagementDialog?: ComponentType<ManagementDialogProps>
  /** Stand in the header, in this order. */
  headerStates: readonly ComponentType[]
  headerTools: readonly ComponentType[]
  /** Stand above the screen while there is something to say. */
  notices: readonly ComponentType[]
}

export const ShellSlotsContext = createContext<ShellSlots>({ headerStates: [], headerTools: [], notices: [] })

export function useShellSlots(): ShellSlots {
  return useContext(ShellSlotsContext)
}
