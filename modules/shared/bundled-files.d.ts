/** The address of a file that is shipped beside the page. */
declare module '*?url' {
  const address: string
  export default address
}

/** A style sheet as a text, instead of one that takes effect. */
declare module '*?inline' {
  const text: string
  export default text
}
