/** The colours of theme.css in which a state is written. */
export type Tone = 'late' | 'soon' | 'progress' | 'done' | 'open'

/** What is said of an entry beside its title. */
export interface Mark {
  text: string
  tone: Tone
  /** It tells a time. */
  isTime?: true
}
