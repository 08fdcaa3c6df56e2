import { createFileRoute } from '@tanstack/react-router'
import { CatalogPage } from '#library/catalog/catalog-page.tsx'

export const Route = createFileRoute('/catalog')({ component: CatalogPage })
