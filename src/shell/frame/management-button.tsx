import { useNavigate, useRouterState } from '@tanstack/react-router'
import { useEffect, useEffectEvent, useRef } from 'react'
import { createStore, useStored } from '#platform/store.ts'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { useEndOfScreen } from '../back/use-end-of-screen.ts'
import { useRoleChange } from '../role/use-role-change.ts'
import { useShellSlots } from './shell-slots.ts'

const management = createStore(false)

/** Opens the settings over whatever screen is there. */
export const openManagement = () => management.write(true)
const closeManagement = () => management.write(false)

/** Opens the settings, as does an address that ends in "#management". */
export function ManagementButton() {
  const { ManagementDialog } = useShellSlots()
  const isOpen = useStored(management)
  const { changeRole, dialog } = useRoleChange()
  const button = useRef<HTMLButtonElement>(null)
  const navigate = useNavigate()
  useEndOfScreen(closeManagement)
  // On the way from another screen, that one's button is still there: opened by it, the dialog would leave with it.
  const isAddressed = useRouterState({ select: ({ resolvedLocation }) => resolvedLocation?.hash === 'management' })
  const followAddress = useEffectEvent(() => {
    button.current?.focus()
    openManagement()
    // The same link opens it once more.
    void navigate({ to: '.', search: true, hash: '', replace: true, resetScroll: false })
  })
  useEffect(() => {
    if (isAddressed) followAddress()
  }, [isAddressed])
  return (
    <>
      <button
        ref={button}
        type="button"
        className="btn btn--bare btn--square"
        aria-label="Settings & Management"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={openManagement}
      >
        <NavigationEmblem icon="Settings" size={23} />
      </button>
      {isOpen && ManagementDialog && <ManagementDialog onClose={closeManagement} onRoleChange={changeRole} />}
      {dialog}
    </>
  )
}
