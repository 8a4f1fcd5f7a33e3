import { spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import puppeteer from "puppeteer-core";
import { createServer } from "node:http";
// tests/pass-home.ts
function whenReady() {
	const pass = () => {
		if (!document.body?.classList.contains("ready")) return;
		watch.disconnect();
		document.getElementById("notice").style.display = "none";
		document.getElementById("doctab").click();
	};
	const watch = new MutationObserver(pass);
	watch.observe(document, {
		subtree: true,
		attributeFilter: ["class"]
	});
	pass();
}
async function passHome(page) {
	await page.evaluateOnNewDocument(whenReady);
	await page.evaluate(whenReady);
}
// tests/patience.ts
/** How long a test waits for what must come, in ms. Only a broken program reaches it, however busy the machine is. */
const PATIENCE = 3e5;
// tests/program.ts
const DIST = join(import.meta.dirname, "../dist");
/** In the page. The view and the toolbar get the whole width. */
function closeDataPanel() {
	document.querySelector("[title=\"Close Data Panel\"]")?.click();
	return new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
}
async function startProgram(options = {}) {
	const folder = options.folder ?? mkdtempSync(join(tmpdir(), "kelderon-"));
	const home = options.home ? join(options.home, "Documents/Kelderon") : join(folder, "home");
	for (const [name, content] of Object.entries(options.files ?? {})) {
		mkdirSync(dirname(join(home, name)), { recursive: true });
		writeFileSync(join(home, name), content);
	}
	const args = (options.args ?? []).map((arg) => arg.replace("{home}", home));
	const main = join(options.root ?? DIST, "main.js");
	const owner = options.home ? ["--import", new URL("home-owner.js", import.meta.url).href] : [];
	const child = spawn(process.execPath, [
		...owner,
		main,
		"--headless",
		...args
	], {
		env: {
			...process.env,
			...options.home && { HOME: options.home },
			KELDERON_HOME: home,
			KELDERON_PROFILE: join(folder, "user"),
			KELDERON_PORT: "0",
			KELDERON_INSPECT: "1",
			...options.env
		},
		stdio: [
			"ignore",
			"pipe",
			"pipe"
		]
	});
	let said = "";
	const ended = new Promise((resolve) => child.on("exit", () => resolve()));
	const url = await new Promise((resolve, reject) => {
		for (const stream of [child.stdout, child.stderr]) stream.on("data", (data) => {
			said += data;
			const line = /without a window(?:.* (http:\S+))?\n/.exec(said);
			if (line) resolve(line[1] ?? "");
		});
		ended.then(() => reject(/* @__PURE__ */ new Error(`The program ended: ${said}`)));
	});
	const [port, path] = readFileSync(join(folder, "user/profile/DevToolsActivePort"), "utf8").split("\n");
	const browser = await puppeteer.connect({
		browserWSEndpoint: `ws://127.0.0.1:${port}${path}`,
		defaultViewport: null,
		protocolTimeout: PATIENCE
	});
	const page = await (await browser.waitForTarget((t) => t.url().startsWith("http://kelderon.localhost/"), { timeout: PATIENCE })).page();
	page.setDefaultTimeout(PATIENCE);
	if (options.ready !== false) await page.waitForSelector("body.ready");
	if (options.ready !== false && !options.dataPanel) await page.evaluate(closeDataPanel);
	if (options.ready !== false && !options.homeScreen) await passHome(page);
	return {
		page,
		home,
		url,
		ended,
		async api(path, body) {
			const init = body === void 0 ? {} : {
				method: "POST",
				body: typeof body === "string" ? body : JSON.stringify(body)
			};
			return (await fetch(url + path, init)).json();
		},
		async faults() {
			const { entries } = await (await fetch(`${url}/errors?n=200`)).json();
			return entries.filter(({ kind }) => kind !== "message" && kind !== "freeze").map(({ message, steps }) => `${message} (after ${steps?.at(-1)})`);
		},
		log() {
			const file = join(home, "Logs/kelderon.log");
			return existsSync(file) ? readFileSync(file, "utf8") : "";
		},
		async stop(keep = false) {
			await browser.disconnect();
			child.kill();
			await ended;
			if (!keep) rmSync(folder, {
				recursive: true,
				force: true,
				maxRetries: 5
			});
			return folder;
		},
		async crash() {
			const { processInfo } = await (await browser.target().createCDPSession()).send("SystemInfo.getProcessInfo");
			const pid = processInfo.find(({ type }) => type === "browser").id;
			child.kill("SIGKILL");
			process.kill(pid, "SIGKILL");
			await ended;
			return folder;
		}
	};
}
// tests/screen.ts
/** `page` may not be open yet. */
function onScreen(page) {
	/** Waits for an element whose text holds these words. */
	async function see(selector, words) {
		const find = (selector, words) => [...document.querySelectorAll(selector)].find((found) => !found.closest("select") && found.textContent.replace(/\s+/g, " ").includes(words));
		try {
			return await page().waitForFunction(find, { polling: 30 }, selector, words);
		} catch (cause) {
			throw new Error(`No ${selector} says "${words}"; there is ${JSON.stringify(await texts(selector))}`, { cause });
		}
	}
	const texts = (selector) => page().$$eval(selector, (all) => all.map((found) => found.textContent.trim()));
	return {
		see,
		texts,
		click: async (selector, words, count = 1) => (await see(selector, words)).click({ count }),
		async reload() {
			await page().reload();
			await page().waitForSelector("body.ready");
		}
	};
}
// tests/user.ts
/** `program` may not be started yet. */
function asUser(program) {
	const page = () => program().page;
	const { click } = onScreen(page);
	/** In the page, with the state as `A`. */
	const run = (code) => page().evaluate(`{ const A = __A; ${code} }`);
	/** Where a point of the model is seen, once the view has come to rest. */
	const seen = (point) => run(`(async () => {
      for (let before; ; await new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))) {
        const now = __V.toScreen([${point}]).slice(0, 2);
        if (before === now.join()) return now;
        before = now.join();
      }
    })()`);
	/** Shows the preview that the last change asked for. */
	const previewed = () => run("A.cmd?.cancelPreview() && A.cmd._run()");
	return {
		run,
		previewed,
		/** What a piece of JavaScript returns. */
		async script(code) {
			const { result } = await program().api("/run", {
				lang: "js",
				code
			});
			if (!result?.ok) throw new Error(JSON.stringify(result?.error ?? result?.errors));
			return result.result;
		},
		async command(id) {
			await run(`kelderonUI.runCommand('${id}')`);
			await previewed();
		},
		async look(from) {
			await run(`__V.fit([${from}])`);
			await seen([
				0,
				0,
				0
			]);
		},
		pointAt: async (point) => page().mouse.move(...await seen(point)),
		/** `off` is in pixels. */
		async clickAt(point, off = [0, 0]) {
			const [x, y] = await seen(point);
			await page().mouse.move(x + off[0], y + off[1]);
			await page().mouse.click(x + off[0], y + off[1]);
			await previewed();
		},
		/** Into a field of the open dialog, in place of what it holds. */
		async type(key, text) {
			await page().click(`#dialog [data-key=${key}] input`, { count: 3 });
			await page().keyboard.type(text);
			await previewed();
		},
		press: (words) => click(":is(#modal, #dialog) button", words),
		async ok() {
			await page().click("#dialog .primary");
			await page().waitForSelector("#dialog", { hidden: true });
		},
		async chooseFile(name) {
			await page().waitForSelector("dialog.files input:focus");
			await page().keyboard.type(`${name}\n`);
		},
		said: (words) => page().waitForSelector(`.toast::-p-text(${words})`),
		/** The text of an element, once it holds what is waited for. */
		async text(selector, holds = "") {
			const read = `document.querySelector('${selector}')?.innerText.replace(/\\s+/g, ' ').trim()`;
			await page().waitForFunction(`${read}?.includes(${JSON.stringify(holds)})`);
			return await page().evaluate(read);
		}
	};
}
const program = await startProgram({
	folder: process.argv[3] || void 0,
	files: {},
	env: { TMPDIR: "/work/tmp/rj" }
});
const user = asUser(() => program);
const screen = onScreen(() => program.page);
const sleep = (ms) => new Promise((r) => setTimeout(r, ms));
const shot = (name, page = program.page) => page.screenshot({ path: `/work/tmp/rj/${name}.png` });
const G = {};
const AF = (async () => 0).constructor;
createServer(async (req, res) => {
	let code = "";
	for await (const c of req) code += c;
	const log = [];
	try {
		const r = await new AF("program", "user", "screen", "page", "kb", "sleep", "shot", "G", "log", "fs", "asUser", "onScreen", code)(program, user, screen, program.page, program.page.keyboard, sleep, shot, G, (...a) => log.push(a.map((x) => typeof x === "string" ? x : JSON.stringify(x)).join(" ")), await import("node:fs"), asUser, onScreen);
		res.end(log.join("\n") + "\n=> " + JSON.stringify(r, null, 1) + "\n");
	} catch (e) {
		res.end(log.join("\n") + "\n!! " + e.stack + "\n");
	}
}).listen(Number(process.argv[2]));
console.log("ready", program.home, program.url);
export {};
