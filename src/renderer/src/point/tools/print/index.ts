// Printing a deck, on paper or into a PDF file.
export { PDF_FORMAT, PRINT_KEY, PrintButton, printCommands } from './commands'
export { printSlice } from './printing'
