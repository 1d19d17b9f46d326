export type { TableCluster as TableArea, TableSettings } from '@api/analytics/tableSettings.ts'
