import { createFileRoute } from '@tanstack/react-router'
import { StartPage } from '../../desk/start-page.tsx'

export const Route = createFileRoute('/')({ component: StartPage })
