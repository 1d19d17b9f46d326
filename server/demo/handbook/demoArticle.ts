interface DemoText {
  /** A first name, as everywhere in the demo. */
  by: string
  daysAgo: number
  /** Only if it differs from the current title. */
  title?: string
  /** HTML. */
  text: string
  /** The author's comment on the change. */
  comments?: string
}

export interface DemoArticle extends DemoText {
  title: string
  /** The name of the category. */
  category: string
  /** Previous versions, the oldest first. */
  former?: DemoText[]
  /** A version that is waiting for approval, or was declined. */
  next?: DemoText & { declined?: { by: string; text: string } }
  tags?: string
  files?: string[]
  /** This is a translation of the article with this title. */
  translates?: { title: string; lang: string }
  /** Days until the next review. */
  reviewInterval?: number
}

/** Permissions by the name of the category, with the names of people and departments. */
export type DemoRules = Record<string, { read?: string[]; edit?: string[]; approve?: string[]; approveCount?: number }>
