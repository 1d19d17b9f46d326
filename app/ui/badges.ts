/** The colours of theme.css for a status. */
export type Tone = 'late' | 'soon' | 'progress' | 'done' | 'open'

/** A status label beside the title of an entry. */
export interface Badge {
  text: string
  tone: Tone
  /** Whether the text is a time. */
  isTime?: true
}
