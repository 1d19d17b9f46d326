interface DemoText {
  /** First name of the author. The demo identifies all users by their first name. */
  by: string
  daysAgo: number
  /** Title of this version, if it differs from the current one. */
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
  /** Title of the article that this one translates. */
  translates?: { title: string; lang: string }
  /** Days until the next review. */
  reviewInterval?: number
}

/**
 * Permissions for the articles of each handbook category, by the category's name. Users and departments are listed by
 * name.
 */
export type DemoRules = Record<string, { read?: string[]; edit?: string[]; approve?: string[]; approveCount?: number }>
