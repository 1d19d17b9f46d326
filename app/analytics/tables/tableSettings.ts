export type { TableArea, TableSettings } from '@api/figures/tableSettings.ts'
