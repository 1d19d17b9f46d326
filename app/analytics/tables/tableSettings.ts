export type { TableArea, TableSettings } from '@api/analytics/tableSettings.ts'
