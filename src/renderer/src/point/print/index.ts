// A deck on paper: what is printed, and where it stands on the page.
export * from './job'
export { type OutlineLine, outlineLines, paginate, split } from './outline'
export * from './pages'
