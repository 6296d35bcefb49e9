/** What cannot be written into the file that came: its next larger unit is written anew. */
export class Unpatchable extends Error {}
