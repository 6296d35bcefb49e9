/*
 * Prints a short Arabic sample to PDF with a headless Chromium browser and rewrites the result so
 * that its Arabic words can be read back as text. The main function has HiddenBrowser start the
 * browser on first need, and DevTools carries commands, answers and events over two pipes of the
 * child process. The printed bytes are split into their objects; Arabic glyphs are drawn again
 * under a font without text, and invisible letters in a second font are laid over them. The fonts
 * collect the codes in use while page contents are rewritten, so the contents must be finished
 * before the new fonts are added. At the end the file is put together with a new cross-reference
 * table and cropped to the wanted size.
 */
import { accessSync, constants, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { spawn } from "node:child_process";
import { homedir } from "node:os";
import { delimiter, isAbsolute, join } from "node:path";
import { promisify } from "node:util";
import { deflate, inflate } from "node:zlib";
// ../../work/cabinet/src/shell/devtools.ts
var DevTools = class {
	output;
	/**
	 * Calls still waiting for an answer, by id. An entry leaves when its answer comes or when it
	 * is refused, so a call settles once.
	 */
	pending = /* @__PURE__ */ new Map();
	listeners = /* @__PURE__ */ new Map();
	lastId = 0;
	pieces = [];
	open = true;
	constructor(output, input) {
		this.output = output;
		input.on("data", (piece) => this.read(piece));
		for (const stream of [input, output]) {
			stream.on("error", () => this.close());
			stream.on("close", () => this.close());
		}
	}
	/** One listener for each event; it gets the session that the event came from. */
	on(method, listener) {
		this.listeners.set(method, listener);
	}
	/**
	 * The call is registered before it is written, so that an answer finds it. Without a session,
	 * JSON.stringify leaves `sessionId` out and the command goes to the browser itself rather than
	 * to a page.
	 */
	send(method, params = {}, session) {
		if (!this.open) return Promise.reject(/* @__PURE__ */ new Error(`${method}: the browser is gone`));
		const id = ++this.lastId;
		return new Promise((resolve, reject) => {
			this.pending.set(id, {
				method,
				session,
				resolve,
				reject
			});
			this.output.write(`${JSON.stringify({
				id,
				method,
				params,
				sessionId: session
			})}\0`);
		});
	}
	page(session) {
		return { send: (method, params) => this.send(method, params, session) };
	}
	/** A page that is gone answers nothing any more. */
	forget(session) {
		this.refuse((call) => call.session === session, "the page is gone");
	}
	/**
	 * Can run several times, since both streams report error and close, and startBrowser calls it
	 * on exit too. Later runs find nothing pending.
	 */
	close() {
		this.open = false;
		this.refuse(() => true, "the browser is gone");
	}
	refuse(which, reason) {
		for (const [id, call] of this.pending) {
			if (!which(call)) continue;
			this.pending.delete(id);
			call.reject(/* @__PURE__ */ new Error(`${call.method}: ${reason}`));
		}
	}
	/**
	 * Messages end with a zero byte, but a chunk may hold several of them or only part of one. The
	 * unfinished rest waits in `pieces`. Bytes are joined before they are decoded, because a
	 * character of several bytes may be split between two chunks.
	 */
	read(piece) {
		let start = 0;
		for (let end = piece.indexOf(0); end >= 0; end = piece.indexOf(0, start)) {
			this.pieces.push(piece.subarray(start, end));
			const text = Buffer.concat(this.pieces).toString();
			this.pieces = [];
			start = end + 1;
			this.take(JSON.parse(text));
		}
		if (start < piece.length) this.pieces.push(piece.subarray(start));
	}
	/**
	 * A message without an id is an event; one without a listener is dropped. So is an answer
	 * whose call was refused in the meantime.
	 */
	take(message) {
		if (message.id === void 0) {
			this.listeners.get(message.method)?.(message.params, message.sessionId);
			return;
		}
		const call = this.pending.get(message.id);
		if (!call) return;
		this.pending.delete(message.id);
		if (message.error) call.reject(/* @__PURE__ */ new Error(`${call.method}: ${message.error.message}`));
		else call.resolve(message.result);
	}
};
// ../../work/cabinet/src/shell/browser.ts
var SWITCHES = [
	"--no-first-run",
	"--no-default-browser-check",
	"--disable-sync",
	"--disable-background-networking",
	"--disable-component-update",
	"--disable-pinch",
	"--disable-print-preview",
	"--hide-crash-restore-bubble",
	"--password-store=basic",
	"--enable-aggressive-domstorage-flushing",
	"--enable-speech-dispatcher",
	"--enable-unsafe-swiftshader",
	`--disable-features=PreloadTopChromeWebUI,RenderDocument`,
	"--test-type",
	"--disable-renderer-backgrounding",
	"--disable-backgrounding-occluded-windows"
];
var FAKE_DEVICES = ["--use-fake-device-for-media-stream", "--auto-select-screen-capture-source"];
/**
 * Written only into a profile that has no Preferences file yet; a change here does not reach
 * existing profiles.
 */
var PREFERENCES = {
	credentials_enable_service: false,
	profile: { password_manager_enabled: false },
	translate: { enabled: false },
	signin: { allowed: false },
	autofill: {
		profile_enabled: false,
		credit_card_enabled: false
	},
	webkit: { webprefs: { fonts: { standard: { Zyyy: "Calibri" } } } }
};
function switchesFor(setup) {
	const rules = Object.entries(setup.hosts).map(([host, port]) => `MAP ${host} 127.0.0.1:${port}`);
	return [
		...SWITCHES,
		`--user-data-dir=${setup.profile}`,
		`--lang=${setup.language}`,
		`--host-resolver-rules=${rules.join(",")}`,
		...setup.fakeDevices ? FAKE_DEVICES : [],
		...process.getuid?.() === 0 ? ["--no-sandbox"] : []
	];
}
/**
 * The two own values stand after the spread, so they win over the same names in the inherited
 * environment.
 */
var browserEnv = (setup) => ({
	...process.env,
	LANGUAGE: setup.language,
	FONTCONFIG_FILE: setup.fonts
});
/**
 * Has to run before the browser starts, because a running browser keeps these settings itself and
 * writes them back. Mode 448 is octal 700: only the owner may enter the folder.
 */
function preparePreferences(folder) {
	const file = join(folder, "Preferences");
	if (!existsSync(file)) {
		mkdirSync(folder, {
			recursive: true,
			mode: 448
		});
		writeFileSync(file, JSON.stringify(PREFERENCES));
		return;
	}
	try {
		const known = JSON.parse(readFileSync(file, "utf8"));
		const levels = known.partition?.per_host_zoom_levels;
		// An existing file is rewritten only if it remembers zoom levels for some host; its other
		// settings stay. If it can't be read or parsed, a warning is logged and the start goes on.
		if (!levels || !Object.keys(levels).length) return;
		known.partition.per_host_zoom_levels = {};
		writeFileSync(file, JSON.stringify(known));
	} catch (error) {
		console.warn("[browser]", error);
	}
}
function startBrowser(setup, more) {
	preparePreferences(join(setup.profile, "Default"));
	const child = spawn(setup.program, [
		...switchesFor(setup),
		"--remote-debugging-pipe",
		...setup.listen ? ["--remote-debugging-port=0"] : [],
		...more
	], {
		stdio: [
			"ignore",
			"ignore",
			"pipe",
			"pipe",
			"pipe"
		],
		env: browserEnv(setup),
		cwd: homedir()
	});
	// With `--remote-debugging-pipe` the browser reads commands from descriptor 3 and writes
	// answers and events to descriptor 4, hence the order of `stdio` above.
	const tools = new DevTools(child.stdio[3], child.stdio[4]);
	// Resolves with the signal name, the exit code or, if the program could not be started, the
	// error message. It doesn't reject, so a failed start shows up here and, through
	// `tools.close`, in the pending calls.
	const gone = new Promise((resolve) => {
		child.on("exit", (code, signal) => resolve(signal ?? code ?? 0));
		child.on("error", (error) => resolve(error.message));
	});
	gone.then(() => tools.close());
	return {
		process: child,
		tools,
		gone,
		address: new Promise((resolve) => {
			// Stays pending when no such line appears. Reading also keeps the error pipe from
			// filling up, which would block the browser.
			child.stderr.setEncoding("utf8").on("data", (text) => {
				const found = /DevTools listening on (ws:\S+)/.exec(text);
				if (found) resolve(found[1]);
			});
		})
	};
}
var BLANK = "Blank";
/** In font sizes: what stands nearer to the letter before is the same letter drawn twice, poppler thinks. */
var LEAST_ROOM = .11;
var MARKED_LETTERS = 150;
/**
 * The first range begins with Hebrew, so other right-to-left scripts are handled too. The last one
 * ends before U+FEFF, the byte order mark.
 */
var ARABIC = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;
/** Of an empty text, the browser's own viewer thinks that the font knows better, and finds spaces between words twice. */
var NO_TEXT = "/Span<</ActualText <feff0000> >> BDC\n";
/** Ligatures and presentation forms, but for signs that are typed as one. */
var SHAPED = /[\ufb1d-\ufdf9\ufe70-\ufefc]/g;
/**
 * Text objects that follow each other directly are taken as one run, so that withWords can put the
 * drawn glyphs of the whole run before its text.
 */
var TEXT_OBJECTS = /(?:^BT\n[\s\S]*?^ET\n)+/gm;
var TEXT_OBJECT = /^BT\n[\s\S]*?^ET\n/gm;
var SPAN = /^\/Span<<\/ActualText (?:<feff([0-9a-f]*)>|\((.*)\)) >> BDC$/i;
var FONT$1 = /^\/(F\d+) (\S+) Tf$/;
var SHOWN = /^(?:(\S+) (\S+) Td )?(?:<([0-9a-f]+)>|\((.*)\)) Tj$/i;
var ESCAPED = {
	n: "\n",
	r: "\r",
	t: "	",
	b: "\b",
	f: "\f"
};
/**
 * Four hex digits are one UTF-16 unit: `06440627` gives lam and alef. A character beyond the basic
 * plane comes as two units, which join up again in the string.
 */
var textOfHex = (hex) => (hex.match(/.{4}/g) ?? []).map((unit) => String.fromCharCode(Number.parseInt(unit, 16))).join("");
/**
 * Undoes the escapes of a PDF literal, so that both ways of writing a string go on as hex: `\050`
 * is octal for an opening bracket and gives `28`.
 */
var hexOfLiteral = (literal) => Buffer.from(literal.replace(/\\(\d{3}|.)/g, (_all, code) => code.length > 1 ? String.fromCharCode(Number.parseInt(code, 8)) : ESCAPED[code] ?? code), "latin1").toString("hex");
/**
 * Widths are in thousandths of the font size: a glyph at 100 with width 500 ends at 106 in size
 * 12.
 */
var endOf = ({ font, x, code }, size) => x + font.widthOf(code) * size / 1e3;
/** Nothing where the browser wrote it in a way that is not known here. */
function readTextObject(source, fonts) {
	// `x` and `y` are where the last Td put the line; `at` is where the next glyph stands. They
	// differ because showing text moves on, while the next Td still counts from the start of the
	// line.
	let [size, matrix, x, y, at] = [
		"",
		"",
		0,
		0,
		0
	];
	let font;
	let span;
	const clusters = [];
	// Cuts off `BT` in front and `ET` with the empty rest at the end. Every line between must be
	// known, or the whole object is given up and withWords keeps its source.
	for (const line of source.split("\n").slice(1, -2)) {
		const command = line.slice(line.lastIndexOf(" ") + 1);
		if (command === "Tj") {
			const [isShown, right, up, hex, literal] = SHOWN.exec(line) ?? [];
			// Also gives up on a font that fontsIn left out, since its codes have no known text or
			// width.
			if (!isShown || !font) return void 0;
			if (right) {
				x += Number(right);
				y += Number(up);
				at = x;
			}
			const codes = hex ?? hexOfLiteral(literal);
			// A code takes two hex digits for each byte: with two-byte codes, `00030004` is 3 and
			// then 4.
			for (let i = 0; i < codes.length; i += 2 * font.codeBytes) {
				const code = Number.parseInt(codes.slice(i, i + 2 * font.codeBytes), 16);
				const piece = {
					font,
					x: at,
					y,
					code
				};
				// Inside a span the glyphs together stand for the span's text, perhaps several for
				// one letter. Outside, each code is a cluster of its own with the text from the
				// font's map.
				if (span) span.pieces.push(piece);
				else clusters.push({
					text: font.textOf.get(code) ?? "",
					opening: "",
					pieces: [piece]
				});
				at = endOf(piece, Number(size));
			}
		} else if (command === "EMC") span = void 0;
		else if (command === "BDC") {
			const [isSpan, hex, literal] = SPAN.exec(line) ?? [];
			if (!isSpan) return void 0;
			span = {
				text: literal ?? textOfHex(hex),
				opening: `${line}\n`,
				pieces: []
			};
			// Goes in while still empty and gets its pieces later through `span`, so it keeps its
			// place in the order.
			clusters.push(span);
		} else if (command === "Tf") {
			const [, name, points] = FONT$1.exec(line) ?? [];
			// A second size ends the reading, because Pen writes one size for the whole object. A
			// second matrix falls through to the last branch and ends it as well.
			if (!name || size && size !== points) return void 0;
			font = fonts.get(name);
			size = points;
		} else if (command === "Tm" && !matrix) matrix = line;
		else if (line !== "/ReversedChars BMC") return void 0;
	}
	return matrix ? {
		size,
		matrix,
		clusters
	} : void 0;
}
/** Pieces without any text belong to a letter beside them. */
var isArabic = ({ text }) => !text || ARABIC.test(text);
/** What was worked out before: a language has some hundred different clusters, a page thousands. */
var LETTERS = /* @__PURE__ */ new Map();
/** Letters with their marks, from the left; of a mark's own form, without what it stands on. */
function lettersOf({ text }) {
	const known = LETTERS.get(text);
	if (known) return known;
	// Presentation forms become plain letters, so one lam-alef sign turns into two letters. The
	// text is cut into letters with their marks, and both the letters and the characters in each
	// are reversed, since the codes are written from left to right: lam, alef comes out as alef,
	// lam. Marks therefore stand before their letter, which codeOf relies on.
	const fromLeft = (text.replace(SHAPED, (form) => form.normalize("NFKC").replace(/^[ \u0640](?=\p{Mn})/u, "")).match(/.[\p{Mn}\u200c\u200d]*/gsu) ?? []).reverse().map((letter) => [...letter].reverse().join(""));
	// The same array is handed out for later calls, so callers must not change it.
	LETTERS.set(text, fromLeft);
	return fromLeft;
}
/** Arabic clusters side by side are a word, all others stand alone. */
function wordsOf(clusters) {
	const words = [];
	for (const cluster of clusters) {
		const last = words.at(-1);
		// Looking at the first cluster is enough, because a word grows only with Arabic ones.
		// Clusters without text count as Arabic here and don't split a word.
		if (last && isArabic(last[0]) && isArabic(cluster)) last.push(cluster);
		else words.push([cluster]);
	}
	return words;
}
var rounded = (value) => Math.round(value * 1e5) / 1e5;
/** Writes text from place to place, each told from the one before. */
var Pen = class {
	object;
	x = 0;
	y = 0;
	font = "";
	text = "";
	constructor(object) {
		this.object = object;
	}
	write(font, x, y, codes, codeBytes) {
		if (font !== this.font) this.text += `/${font} ${this.object.size} Tf\n`;
		// Only once, after the first font: a matrix sets the position anew, and the later offsets
		// count from it.
		if (!this.font) this.text += `${this.object.matrix}\n`;
		this.font = font;
		const [right, up] = [rounded(x - this.x), rounded(y - this.y)];
		// Moves on by the rounded step, not by the true one, so that the next offset makes up for
		// the rounding and errors don't add up along a line.
		this.x += right;
		this.y += up;
		const shown = codes.map((code) => code.toString(16).padStart(2 * codeBytes, "0")).join("");
		this.text += `${right} ${up} Td <${shown}> Tj\n`;
	}
};
/**
 * Draws the Arabic glyphs where they stood, inside a span with NO_TEXT. Each code is noted in
 * `font.ink`; addFonts later builds the map of the `Ink` font from these, and a font with no ink
 * gets no new fonts.
 */
function inkOf(object) {
	const pen = new Pen(object);
	for (const { font, x, y, code } of object.clusters.filter(isArabic).flatMap(({ pieces }) => pieces)) {
		font.ink.add(code);
		pen.write(font.name + "Ink", x, y, [code], font.codeBytes);
	}
	return `BT\n${NO_TEXT}${pen.text}EMC\nET\n`;
}
/** A font with few codes keeps some for letters without marks. */
function codeOf(letter, { blanks, codeBytes }) {
	// From MARKED_LETTERS entries on, a new letter in a one-byte font loses its marks and shares
	// the code of the bare letter, which keeps the codes from running past 255 so soon. Marks
	// stand in front here; the lookahead keeps a mark that stands alone.
	const own = codeBytes === 1 && blanks.size >= MARKED_LETTERS && !blanks.has(letter) ? letter.replace(/\p{Mn}+(?=.)/u, "") : letter;
	// Codes count up from 1 in the order of first use, and a known letter gets its old code again.
	// Code 0 stays out of use, and addFonts relies on there being no gaps.
	const code = blanks.get(own) ?? blanks.size + 1;
	blanks.set(own, code);
	return code;
}
function textOf(object) {
	const pen = new Pen(object);
	const size = Number(object.size);
	for (const word of wordsOf(object.clusters)) {
		const [{ opening }] = word;
		const pieces = word.flatMap((cluster) => cluster.pieces);
		if (!isArabic(word[0])) {
			// Other text is written as it was, with its own span if it had one; without one,
			// `opening` is empty and no `EMC` follows.
			pen.text += opening;
			for (const { font, x, y, code } of pieces) pen.write(font.name, x, y, [code], font.codeBytes);
			pen.text += opening && "EMC\n";
			continue;
		}
		const letters = word.flatMap(lettersOf);
		// Happens when no cluster of the word has any text. Its glyphs are already drawn by inkOf.
		if (!letters.length) continue;
		const { font } = pieces[0];
		const start = Math.min(...pieces.map(({ x }) => x));
		const end = Math.max(...pieces.map((piece) => endOf(piece, size)));
		// The room for one character, in font sizes. A word from 100 to 124 in size 12 with four
		// characters has 24 / 12 / 4 = 0.5. The blank glyphs are 500 thousandths wide for each
		// character, so that gives a scale of 100 percent, and LEAST_ROOM gives 22.
		const room = Math.max(LEAST_ROOM, (end - start) / size / letters.join("").length);
		const codes = letters.map((letter) => codeOf(letter, font));
		pen.text += `${rounded(room * 1e5 / 500)} Tz\n`;
		pen.write(font.name + BLANK, start, 0, codes, font.codeBytes);
		// The scale is part of the text state and would stretch whatever is written next.
		pen.text += "100 Tz\n";
	}
	return `BT\n${pen.text}ET\n`;
}
/** The content of a page, its words readable. */
function withWords(content, fonts) {
	return content.replace(TEXT_OBJECTS, (source) => {
		const objects = (source.match(TEXT_OBJECT) ?? []).map((own) => {
			const object = readTextObject(own, fonts);
			return {
				own,
				object: object?.clusters.some(({ text }) => ARABIC.test(text)) && object
			};
		});
		// Ink of the whole run first, then its text in the old order. Objects that are not
		// understood or hold no Arabic keep their source, so a run without Arabic comes back
		// unchanged, which rewriteContents checks for.
		return [...objects.map(({ object }) => object ? inkOf(object) : ""), ...objects.map(({ own, object }) => object ? textOf(object) : own)].join("");
	});
}
// ../../work/cabinet/src/shell/pdfLetters.ts
var [packed, unpacked] = [promisify(deflate), promisify(inflate)];
var TABLE = /^xref\n0 (\d+)\n/;
/**
 * Each row of a cross-reference table has 20 bytes, which makes it possible to find a row by its
 * number.
 */
var ROW = 20;
var AT_ONCE = 8;
var STREAM = " stream\n";
var LENGTH = /\/Length (\d+)/;
var FONT = /^\d+ 0 obj\n<<\/Type \/Font\n\/Subtype \/Type([03])\n/;
var WIDTHS = /\/W \[(?:[^[\]]|\[[^\]]*\])*\]/;
var USUAL_WIDTH = /\/DW (\S+?)(?=[\n>])/;
var OWN_GLYPHS = "/CIDToGIDMap /Identity";
var UNSEEN = "​";
function nextNumber(objects) {
	let last = 0;
	for (const number of objects.keys()) last = Math.max(last, number);
	return last + 1;
}
/**
 * Read as latin1, one character is one byte, so the length of this text is also an offset into the
 * object. An object without a stream is given whole.
 */
var dictOf = (object) => {
	const end = object.indexOf(STREAM);
	return object.toString("latin1", 0, end < 0 ? object.length : end);
};
async function contentOf(object) {
	const dict = dictOf(object);
	// 8 is the length of STREAM, the word between the dictionary and the bytes.
	const start = dict.length + 8;
	const bytes = object.subarray(start, start + Number(LENGTH.exec(dict)?.[1]));
	return dict.includes("/FlateDecode") ? unpacked(bytes) : bytes;
}
async function streamOf(content) {
	const bytes = await packed(content);
	// The bytes travel as a latin1 string and must be written as latin1 again, as `add` in
	// addFonts does; any other encoding would break the stream.
	return `<</Filter /FlateDecode\n/Length ${bytes.length}>>${STREAM}${bytes.toString("latin1")}\nendstream`;
}
/**
 * NaN when the name is missing, and looking that up among the objects finds nothing. The optional
 * bracket is for a reference that stands in a list, as with DescendantFonts.
 */
var referenceIn = (dict, name) => Number(new RegExp(`/${name} \\[?(\\d+) 0 R`).exec(dict)?.[1]);
function textsIn(map) {
	const texts = /* @__PURE__ */ new Map();
	// A row is either one code with its text or a range with the text of its first code: `<03>
	// <05> <0041>` gives A, B and C for 3, 4 and 5. Only the last UTF-16 unit counts up. Codes
	// whose text is `0000` are left out and later read as empty.
	for (const [, from, to, text] of map.matchAll(/^<(\w+)> (?:<(\w+)> )?<(\w+)>$/gm)) {
		const [first, last] = [Number.parseInt(from, 16), Number.parseInt(to ?? from, 16)];
		const start = textOfHex(text);
		const end = start.charCodeAt(start.length - 1);
		for (let code = first; code <= last && text !== "0000"; code++) texts.set(code, start.slice(0, -1) + String.fromCharCode(end + code - first));
	}
	return texts;
}
/** Widths are written as `first [width width …]` and as `first last width`. */
function widthsIn(descendant) {
	const widths = /* @__PURE__ */ new Map();
	// Cuts off `/W [`. From `3 [500 600] 7 9 250`, code 3 gets 500, code 4 gets 600 and 7 to 9 get
	// 250. Other codes get the usual width, or 0 if none is given.
	const list = WIDTHS.exec(descendant)?.[0].slice(4) ?? "";
	for (const [, first, each, last, width] of list.matchAll(/(\d+) (?:\[([^\]]*)\]|(\d+) ([^\s\]]+))/g)) if (each) for (const [i, one] of each.split(" ").entries()) widths.set(Number(first) + i, Number(one));
	else for (let code = Number(first); code <= Number(last); code++) widths.set(code, Number(width));
	const usual = Number(USUAL_WIDTH.exec(descendant)?.[1] ?? 0);
	return (code) => widths.get(code) ?? usual;
}
function drawnWidthsIn(dict) {
	// Type 3 fonts measure in units of their own; this factor turns them into thousandths as in
	// the other fonts. With a matrix of 0.01 it is 10, so a width of 50 means 500.
	const unit = 1e3 * Number(/\/FontMatrix \[(\S+)/.exec(dict)?.[1]);
	const first = Number(/\/FirstChar (\d+)/.exec(dict)?.[1]);
	const widths = /\/Widths \[([^\]]*)/.exec(dict)?.[1]?.split(" ").map(Number) ?? [];
	return (code) => (widths[code - first] ?? 0) * unit;
}
/** Nothing for a font of another kind, or with an outline in every glyph. The browser empties those it doesn't use. */
async function outlinesOf(objects, font) {
	const partOf = (dict, name) => {
		const part = objects.get(referenceIn(dict, name));
		return part ? dictOf(part) : "";
	};
	const dict = partOf(font, "DescendantFonts");
	// The way to the font file leads from the font over its descendant and the descriptor. If a
	// step is missing, partOf gives an empty text and the next search finds nothing.
	const file = objects.get(referenceIn(partOf(dict, "FontDescriptor"), "FontFile2"));
	if (!file || !dict.includes(OWN_GLYPHS)) return void 0;
	const bytes = await contentOf(file);
	const tables = /* @__PURE__ */ new Map();
	// The table directory of a TrueType file: after 12 bytes come rows of 16, each with a name of
	// four letters and, at 8, the table's offset.
	for (let at = 12; at < 12 + 16 * bytes.readUInt16BE(4); at += 16) tables.set(bytes.toString("latin1", at, at + 4), bytes.readUInt32BE(at + 8));
	const [head, places, most] = [
		"head",
		"loca",
		"maxp"
	].map((name) => tables.get(name));
	if (!head || !places || !most) return void 0;
	const isLong = bytes.readUInt16BE(head + 50);
	// Short offsets are stored halved, but they are only compared with each other, so they needn't
	// be doubled.
	const placeOf = (glyph) => isLong ? bytes.readUInt32BE(places + 4 * glyph) : bytes.readUInt16BE(places + 2 * glyph);
	let blank = bytes.readUInt16BE(most + 4) - 1;
	// A glyph whose data ends where it begins has no outline. The search goes down from the last
	// glyph; reading one place further is fine, since `loca` has one entry more than there are
	// glyphs. Glyph 0 stands for missing characters and doesn't count.
	while (blank > 0 && placeOf(blank) !== placeOf(blank + 1)) blank--;
	return blank > 0 ? {
		dict,
		blank
	} : void 0;
}
/** By the name that pages call them. */
async function fontsIn(objects) {
	const fonts = /* @__PURE__ */ new Map();
	for (const [number, object] of objects) {
		const type = FONT.exec(object.toString("latin1", 0, 80))?.[1];
		const dict = type ? dictOf(object) : "";
		const map = objects.get(referenceIn(dict, "ToUnicode"));
		const outlines = type === "0" ? await outlinesOf(objects, dict) : void 0;
		// A font left out here makes readTextObject give up on the objects that use it, so their
		// text stays as printed.
		if (!map || type === "0" && !outlines) continue;
		// Contents and page resources are expected to call a font F and its object number; the
		// lookup in `written` depends on this as well.
		const name = `F${number}`;
		fonts.set(name, {
			name,
			number,
			dict,
			outlines,
			codeBytes: outlines ? 2 : 1,
			textOf: textsIn((await contentOf(map)).toString("latin1")),
			widthOf: outlines ? widthsIn(outlines.dict) : drawnWidthsIn(dict),
			ink: /* @__PURE__ */ new Set(),
			blanks: /* @__PURE__ */ new Map()
		});
	}
	return fonts;
}
var hexOf = (text) => Buffer.from(text, "utf16le").swap16().toString("hex");
/** A map holds at most 100 entries in one list. */
function mapOf({ codeBytes }, entries) {
	// The padding has to match Pen.write: code 10 is `0a` in a one-byte font and `000a` in a
	// two-byte one.
	const codeOf = (code) => code.toString(16).padStart(2 * codeBytes, "0");
	const lists = [];
	for (let from = 0; from < entries.length; from += 100) {
		const rows = entries.slice(from, from + 100).map(([code, text]) => `<${codeOf(code)}> <${hexOf(text)}>`);
		lists.push(`${rows.length} beginbfchar\n${rows.join("\n")}\nendbfchar\n`);
	}
	return `/CIDInit /ProcSet findresource begin
12 dict begin
begincmap
/CIDSystemInfo <</Registry (Adobe) /Ordering (UCS) /Supplement 0>> def
/CMapName /Adobe-Identity-UCS def
/CMapType 2 def
1 begincodespacerange
<${codeOf(0)}> <${codeOf(256 ** codeBytes - 1)}>
endcodespacerange
${lists.join("")}endcmap
CMapName currentdict /CMap defineresource pop
end
end`;
}
var bodyOf = (dict) => dict.slice(dict.indexOf("<<"), dict.lastIndexOf(">>") + 2);
/**
 * The number of the reference directly follows `$1`. As the pattern has a single group, `$112 0 R`
 * is still read as group 1 and then `12 0 R`.
 */
var withReference = (dict, name, reference) => dict.replace(new RegExp(`(/${name} \\[?)\\d+ 0 R`), `$1${reference}`);
/** Adds the fonts beside one, and answers their entries for the pages that use it. */
async function addFonts(objects, font) {
	const add = (body) => {
		// Asked anew for each object, because the one added before has raised the highest number.
		const number = nextNumber(objects);
		objects.set(number, Buffer.from(`${number} 0 obj\n${body}\nendobj\n`, "latin1"));
		return `${number} 0 R`;
	};
	const dict = bodyOf(font.dict);
	// The map keeps the order in which codeOf gave out the codes, 1, 2, 3 and so on, so the widths
	// below can be listed without naming their codes.
	const letters = [...font.blanks].map(([text, code]) => [code, text]);
	// textOf divides by the same 500 to find its scale; the two must change together.
	const widths = letters.map(([, text]) => text.length * 500);
	const named = async (own, entries) => add(withReference(own, "ToUnicode", add(await streamOf(mapOf(font, entries)))));
	const asGlyphs = async (outlines) => {
		// Two bytes for each code: 0 for code 0, then the blank glyph for every letter. Three
		// letters make 8 bytes.
		const glyphs = Buffer.alloc(2 * (letters.length + 1));
		for (let at = 2; at < glyphs.length; at += 2) glyphs.writeUInt16BE(outlines.blank, at);
		const own = bodyOf(outlines.dict).replace(WIDTHS, `/W [1 [${widths.join(" ")}]]`).replace(OWN_GLYPHS, `/CIDToGIDMap ${add(await streamOf(glyphs))}`);
		return withReference(dict, "DescendantFonts", add(own));
	};
	const asDrawings = async () => {
		// The reverse of drawnWidthsIn: with a factor of 10, a width of 500 is written as 50. All
		// letters share one drawing that paints nothing.
		const unit = Number(/\/FontMatrix \[(\S+)/.exec(dict)?.[1]) * 1e3;
		const nothing = add(await streamOf("0 0 d0"));
		return dict.replace(/\/FirstChar \d+/, "/FirstChar 1").replace(/\/LastChar \d+/, `/LastChar ${letters.length}`).replace(/\/Widths \[[^\]]*/, `/Widths [${widths.map((width) => width / unit).join(" ")}`).replace(/\/Differences \[[^\]]*/, `/Differences [1${" /blank".repeat(letters.length)}`).replace(/\/CharProcs <<[^>]*/, `/CharProcs <</blank ${nothing}`);
	};
	// Keeps the glyphs of the old font and changes only the map from codes to text.
	const ink = await named(dict, [[0, "\0"], ...[...font.ink].map((code) => [code, UNSEEN])]);
	const entries = [`/${font.name}Ink ${ink}`];
	if (letters.length) {
		const blanks = font.outlines ? await asGlyphs(font.outlines) : await asDrawings();
		entries.push(`/${font.name}${BLANK} ${await named(blanks, letters)}`);
	}
	return entries.join("\n");
}
/**
 * Either a dictionary with nothing but filter and length, as page contents have, or a form. Other
 * plain streams match too, but without Arabic text objects they stay as they are.
 */
var CONTENT = /^\d+ 0 obj\n<<(?:\/Filter \/FlateDecode\n\/Length \d+>>$|[\s\S]*\/Subtype \/Form\b)/;
var isContent = (object) => object.includes(STREAM) && CONTENT.test(dictOf(object));
async function rewriteContents(objects, fonts) {
	const numbers = [...objects].flatMap(([number, object]) => isContent(object) ? number : []);
	// Several streams are in work at once and share the `ink` and `blanks` of the fonts. That is
	// sound because withWords runs through without waiting, so two streams don't mix while codes
	// are given out.
	for (let from = 0; from < numbers.length; from += AT_ONCE) await Promise.all(numbers.slice(from, from + AT_ONCE).map(async (number) => {
		const object = objects.get(number);
		const old = (await contentOf(object)).toString("latin1");
		const content = withWords(old, fonts);
		if (content === old) return;
		const bytes = await packed(Buffer.from(content, "latin1"));
		const head = dictOf(object).replace(LENGTH, `/Length ${bytes.length}`) + STREAM;
		// Setting a known number keeps its place in the map, and so the order of objects in the
		// file.
		objects.set(number, Buffer.concat([
			Buffer.from(head, "latin1"),
			bytes,
			Buffer.from("\nendstream\nendobj\n")
		]));
	}));
}
/** `pdf` as the browser wrote it; one that is written otherwise comes back as it is. */
async function withReadableLetters(pdf) {
	const end = /startxref\n(\d+)\n%%EOF\s*$/.exec(pdf.toString("latin1", Math.max(0, pdf.length - 64)));
	const start = Number(end?.[1]);
	const [head, count] = TABLE.exec(pdf.toString("latin1", start || 0, start + 40)) ?? [];
	// `start` is NaN if the end of the file looks different, and `head` is missing if the table
	// doesn't begin at object 0. Either way the printed bytes go back untouched.
	if (!start || !head) return pdf;
	const rows = start + head.length;
	const places = Array.from({ length: Number(count) }, (_none, number) => {
		// In a row like `0000000015 00000 n `, the first ten digits are the offset and the letter
		// at 17 tells a used object from a free one.
		const row = pdf.toString("latin1", rows + number * ROW, rows + (number + 1) * ROW);
		return {
			number,
			isUsed: row[17] === "n",
			at: Number(row.slice(0, 10))
		};
	}).filter(({ isUsed }) => isUsed).sort((a, b) => a.at - b.at);
	// The table gives only beginnings, so each object ends where the next one in the file starts,
	// and the last one ends at the table. That is why the rows are sorted by offset first.
	const objects = new Map(places.map(({ number, at }, i) => [number, pdf.subarray(at, places[i + 1]?.at ?? start)]));
	const fonts = await fontsIn(objects);
	await rewriteContents(objects, fonts);
	const more = /* @__PURE__ */ new Map();
	for (const font of fonts.values()) if (font.ink.size) more.set(`/${font.name} ${font.number} 0 R`, await addFonts(objects, font));
	if (!more.size) return pdf;
	return written(pdf.subarray(0, places[0].at), objects, more, pdf.toString("latin1", rows + Number(count) * ROW));
}
var FONT_ENTRY = /\/F\d+ \d+ 0 R/g;
function written(head, objects, more, trailer) {
	const parts = [head];
	const count = nextNumber(objects);
	// Numbers without an object keep this row, which marks them as free. Each row must have
	// exactly ROW bytes.
	const rows = Array.from({ length: count }, () => "0000000000 65535 f \n");
	let at = head.length;
	for (const [number, object] of objects) {
		const dict = dictOf(object);
		// The new fonts are entered right after the old one wherever a dictionary names it, so the
		// old name goes on working. Stream bytes are not searched.
		const longer = dict.replace(FONT_ENTRY, (entry) => more.has(entry) ? `${entry}\n${more.get(entry)}` : entry);
		const own = longer === dict ? [object] : [Buffer.from(longer, "latin1"), object.subarray(dict.length)];
		rows[number] = `${String(at).padStart(10, "0")} 00000 n \n`;
		for (const part of own) {
			parts.push(part);
			at += part.length;
		}
	}
	// `at` has moved past the last object by now, which is where the new table begins.
	const tail = trailer.replace(/\/Size \d+/, `/Size ${count}`).replace(/startxref\n\d+/, `startxref\n${at}`);
	return Buffer.concat([...parts, Buffer.from(`xref\n0 ${count}\n${rows.join("")}${tail}`, "latin1")]);
}
// ../../work/cabinet/src/shell/pdf.ts
var PIECE_BYTES = 1048576;
async function readPdf(page, options) {
	const { stream } = await page.send("Page.printToPDF", {
		...options,
		transferMode: "ReturnAsStream"
	});
	const pieces = [];
	for (;;) {
		const { data, base64Encoded, eof } = await page.send("IO.read", {
			handle: stream,
			size: PIECE_BYTES
		});
		pieces.push(Buffer.from(data, base64Encoded ? "base64" : "utf8"));
		// Asked after the piece is kept, because the last answer may still carry data.
		if (eof) break;
	}
	await page.send("IO.close", { handle: stream });
	const pdf = Buffer.concat(pieces);
	try {
		return await withReadableLetters(pdf);
	} catch (error) {
		console.error("[pdf] Arabic words stay as the browser printed them:", error);
		return pdf;
	}
}
/** The browser prints only whole steps of paper exactly; a page of another size is cut out of the next larger one. */
var PAPER_STEP = 6;
/**
 * 420 points stay 420, while 700 become 702.
 */
var paperFor = (points) => Math.ceil(points / PAPER_STEP) * PAPER_STEP;
/**
* Cuts a one-page PDF to its upper left corner, in points. The text keeps its length, since the file counts bytes;
* the tab order, which such a page does not need, gives the room.
*/
function cropPage(pdf, width, height) {
	const text = pdf.toString("latin1");
	const found = /\/MediaBox \[0 0 \S+ (\S+)\]([^>]*?)\/Tabs \/S/.exec(text);
	if (!found) throw new Error("the printed page has no size");
	const [old, paper, between] = found;
	const short = (points) => String(Number(points.toFixed(3)));
	// PDF counts height from the bottom, so cutting off the lower part raises the lower edge: 420
	// by 700 points on paper 702 high gives `[0 2 420 702]`.
	const box = `/MediaBox [0 ${short(Number(paper) - height)} ${short(width)} ${paper}]${between}`;
	if (box.length > old.length) throw new Error("the page size does not fit");
	// Writes into the given buffer. Spaces fill up the old length, so the offsets in the
	// cross-reference table stay right.
	pdf.write(box.padEnd(old.length), found.index, "latin1");
	return pdf;
}
// ../../work/cabinet/src/shell/hidden.ts
/** It costs memory, so it goes when nobody has used it for a while. */
var IDLE_MS = 3e4;
/**
 * Points in an inch; the browser takes paper sizes in inches.
 */
var POINTS = 72;
var HiddenBrowser = class {
	setup;
	/**
	 * A promise from the moment of starting, so that pages opened at the same time wait for one
	 * browser. Null when none is wanted or running.
	 */
	browser = null;
	films = /* @__PURE__ */ new Map();
	/**
	 * Settles when the last browser that was told to quit is gone. The next start waits for it, so
	 * that two processes don't use one profile folder.
	 */
	ended = Promise.resolve();
	users = 0;
	idle;
	constructor(setup) {
		this.setup = setup;
	}
	/** Prints a page of this size in points. It runs no scripts and reaches no network. */
	async print(html, widthPt, heightPt) {
		const { page, close } = await this.open({
			width: 800,
			height: 600
		});
		try {
			await page.send("Emulation.setScriptExecutionDisabled", { value: true });
			// Every request of the page is now paused, and the listener in `start` aborts it. This
			// and the line before must come ahead of the content, or its first scripts and
			// requests would get through.
			await page.send("Fetch.enable");
			const { frameTree } = await page.send("Page.getFrameTree");
			await page.send("Page.setDocumentContent", {
				frameId: frameTree.frame.id,
				html
			});
			return cropPage(await readPdf(page, {
				printBackground: true,
				paperWidth: paperFor(widthPt) / POINTS,
				paperHeight: paperFor(heightPt) / POINTS,
				marginTop: 0,
				marginBottom: 0,
				marginLeft: 0,
				marginRight: 0
			}), widthPt, heightPt);
		} finally {
			close();
		}
	}
	/** Opens a page and hands over every picture that it paints. */
	async film(plan) {
		const { page, session, close } = await this.open(plan);
		// Entered before the pictures start, since frames and failures find their plan by session.
		this.films.set(session, plan);
		const { width, height, quality } = plan;
		const stop = () => {
			// Only the first call finds the session, so the page is counted off once even if
			// `stop` is called again.
			if (this.films.delete(session)) close();
		};
		try {
			await page.send("Runtime.enable");
			await page.send("Emulation.setDeviceMetricsOverride", {
				width,
				height,
				deviceScaleFactor: 1,
				mobile: false
			});
			// Has to be in place before the page is navigated, so that the script runs ahead of
			// the page's own.
			await page.send("Page.addScriptToEvaluateOnNewDocument", { source: plan.script });
			await page.send("Page.startScreencast", {
				format: "jpeg",
				quality,
				maxWidth: width,
				maxHeight: height
			});
			const { errorText } = await page.send("Page.navigate", { url: plan.url });
			// A page that can't be loaded comes as an ordinary answer with this text, not as a
			// rejected call.
			if (errorText) throw new Error(errorText);
		} catch (error) {
			stop();
			throw error;
		}
		return { stop };
	}
	async quit() {
		clearTimeout(this.idle);
		const { browser } = this;
		// Cleared at once, so that a page opened during the wait gets a new browser instead of the
		// one that is ending.
		this.browser = null;
		if (browser) this.ended = browser.then(({ process, gone }) => {
			process.kill();
			return gone;
		});
		await this.ended;
	}
	async open({ width, height }) {
		clearTimeout(this.idle);
		this.users++;
		this.browser ??= this.ended.then(() => this.start());
		const { tools } = await this.browser;
		const { targetId } = await tools.send("Target.createTarget", {
			url: "about:blank",
			newWindow: true,
			width,
			height
		});
		const { sessionId } = await tools.send("Target.attachToTarget", {
			targetId,
			flatten: true
		});
		const page = tools.page(sessionId);
		await page.send("Page.enable");
		const close = () => {
			tools.send("Target.closeTarget", { targetId }).catch(() => void 0);
			// The last page to close starts the clock; `open` stops it again.
			if (--this.users === 0) this.idle = setTimeout(() => void this.quit(), IDLE_MS);
		};
		return {
			page,
			session: sessionId,
			close
		};
	}
	async start() {
		const browser = startBrowser(this.setup, [
			"--headless",
			"--hide-scrollbars",
			"--mute-audio"
		]);
		const { tools } = browser;
		tools.on("Page.screencastFrame", ({ data, metadata, sessionId }, session) => {
			// The browser holds back further pictures until this answer comes, so it is sent even
			// for one that is dropped below. The `sessionId` in the event numbers the frame; the
			// page is told by `session`.
			tools.send("Page.screencastFrameAck", { sessionId }, session).catch(() => void 0);
			const plan = this.films.get(session);
			const frame = Buffer.from(data, "base64");
			// The timestamp is in seconds and the plan gets milliseconds; without one the product
			// is NaN and the present time stands in.
			if (plan && hasSize(frame, plan)) plan.onFrame(frame, metadata.timestamp * 1e3 || Date.now());
		});
		tools.on("Fetch.requestPaused", ({ requestId }, session) => {
			tools.send("Fetch.failRequest", {
				requestId,
				errorReason: "Aborted"
			}, session).catch(() => void 0);
		});
		const fail = (session, reason) => this.films.get(session)?.onFailure(reason);
		tools.on("Inspector.targetCrashed", (_params, session) => fail(session, "the page crashed"));
		tools.on("Runtime.exceptionThrown", ({ exceptionDetails: { exception, text } }, session) => fail(session, exception?.description ?? text));
		browser.gone.then((exit) => {
			// After `quit` the process counts as killed and the field may already hold the next
			// browser, so it is cleared only when the browser ended by itself.
			if (!browser.process.killed) this.browser = null;
			for (const session of [...this.films.keys()]) fail(session, `the browser ended (${exit})`);
		});
		return browser;
	}
};
/** The first pictures of a film may still have the size that its page was opened with. */
function hasSize(jpeg, { width, height }) {
	// Steps over the two opening bytes and then from segment to segment until a frame header,
	// markers 192 to 195, which holds the height at 5 and the width at 7. A segment's length
	// counts its own two bytes but not the marker, hence the 2 that is added. A picture without
	// such a header has no known size and is refused.
	let at = 2;
	while (at + 9 < jpeg.length && (jpeg[at + 1] < 192 || jpeg[at + 1] > 195)) at += 2 + jpeg.readUInt16BE(at + 2);
	if (at + 9 >= jpeg.length) return false;
	return Math.abs(jpeg.readUInt16BE(at + 7) - width) < 2 && Math.abs(jpeg.readUInt16BE(at + 5) - height) < 2;
}
// ../../work/cabinet/src/shell/places.ts
/** Names of the program, the best first. */
var NAMES = [
	"chromium",
	"chromium-browser",
	"google-chrome-stable",
	"google-chrome",
	"microsoft-edge-stable",
	"microsoft-edge",
	"brave-browser",
	"vivaldi-stable"
];
/** Folders that a desktop's own PATH often leaves out. */
var FOLDERS = [
	"/usr/bin",
	"/usr/local/bin",
	"/snap/bin",
	"/var/lib/flatpak/exports/bin",
	"/opt/google/chrome",
	"/opt/microsoft/msedge"
];
function isProgram(path) {
	try {
		accessSync(path, constants.X_OK);
		return true;
	} catch {
		return false;
	}
}
/** The path of a program, or null. */
function findProgram(name, env = process.env) {
	if (isAbsolute(name)) return isProgram(name) ? name : null;
	// The folders of PATH come first, without empty entries, so the fixed ones only help when PATH
	// has no match.
	return [...(env.PATH ?? "").split(delimiter).filter(Boolean), ...FOLDERS].map((folder) => join(folder, name)).find(isProgram) ?? null;
}
/** The browser that QUORVEL_BROWSER names, else the first one installed, or null. */
function findBrowser(env = process.env) {
	// A named browser that can't be found gives null; the list is not tried in its place.
	if (env.QUORVEL_BROWSER) return findProgram(env.QUORVEL_BROWSER, env);
	for (const name of NAMES) {
		const path = findProgram(name, env);
		if (path) return path;
	}
	return null;
}
// p3.ts
var FONT_SETTINGS = "/work/cabinet/resources/fonts/fonts.conf";
var WORDS = [
	"لا",
	"الله",
	"كاملًا",
	"اعتبارًا",
	"الهوية",
	"بالشريك",
	"المقاولات",
	"أجّر",
	"متْرًا",
	"العلاج",
	"كتابةً",
	"(الأولى)",
	"رقم 1,250 دينار",
	"شركة (Al Noor Ltd) في",
	"لأنّ",
	"الآن",
	"بيروت",
	"محمّدٌ",
	"[HL-2027/44]",
	"ولإجراء"
];
var FACES = [
	"Vazirmatn",
	"Noto Naskh Arabic",
	"Amiri",
	"Scheherazade New",
	"Markazi Text",
	"DejaVu Sans",
	"Aref Ruqaa",
	"Arimo",
	"Tinos"
];
var html = `<p dir=rtl style="font:bold 14pt 'Aref Ruqaa'">الهوية كاملًا (Al) 12</p><p dir=rtl style="font:bold 14pt 'DejaVu Sans'">لا</p>`;
async function main() {
	const hidden = new HiddenBrowser({
		program: findBrowser(),
		profile: "/tmp/cabinet-letters/profile",
		language: "ar",
		hosts: {},
		fonts: FONT_SETTINGS
	});
	writeFileSync(process.argv[2], await hidden.print("<!doctype html><meta charset=utf-8>" + html, 420, 700));
	// Without this the idle timer set by the closed page would still be running, and the browser
	// with it.
	await hidden.quit();
}
main().then(() => process.exit(0), (e) => {
	console.error(e);
	process.exit(1);
});
export { FACES, WORDS };
