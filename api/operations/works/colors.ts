/** Default colours by status. A hotel can override them. */
export const defaultColors: Record<string, string> = {
  open: '#7f8b99',
  in_progress: '#1f5fa8',
  inspection_pending: '#7cc096',
  done: '#1b7340',
  rework: '#b3261e',
  failed: '#8f2d56',
  waiting: '#dfe3e8',
  delay: '#e8c56b',
  unassigned: '#c98a12',
  out_of_service: '#aab4bf',
  out_of_order: '#c9d0d8',
}
