interface DemoText {
  /** A first name, as everywhere in the demo. */
  by: string
  daysAgo: number
  /** Where it differs from the one in force. */
  title?: string
  /** Markup. */
  text: string
  /** What the author says of her change. */
  comments?: string
}

export interface DemoArticle extends DemoText {
  title: string
  /** By its name. */
  category: string
  /** What it said before, the oldest first. */
  former?: DemoText[]
  /** What waits for approval, or was declined. */
  next?: DemoText & { declined?: { by: string; text: string } }
  tags?: string
  files?: string[]
  /** Says the same as the article of this title, in this language. */
  translates?: { title: string; lang: string }
  /** Looked at again after so many days. */
  reviewInterval?: number
}

/** Whom a category lets, by the names of people and departments. */
export type DemoRules = Record<string, { read?: string[]; edit?: string[]; approve?: string[]; approveCount?: number }>
