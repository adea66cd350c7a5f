export {}

declare module 'vue' {
  /** Every component with one root element passes these on to it. */
  interface AllowedComponentProps {
    role?: string
    tabindex?: number | string
  }
}
