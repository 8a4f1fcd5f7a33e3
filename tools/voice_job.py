"""One narration job of the link folder: `python -I voice_job.py job.json`.

It runs in the voice environment of Pellatorn Studio and needs two functions of its engine, the
module `ostrevane` in the job's `studioVoiceDir`. Both write a WAV file:

    design_voice(text, description, out, seed=, language=, models=)
    speak(text, reference, reference_text, out, seed=, language=, models=)
"""
import json
import sys
import time
import traceback
import wave
from pathlib import Path

SAMPLE = "Welcome to Kelderon. In this lesson we will build a part together, one step at a time."


def seconds_of(path):
    with wave.open(str(path)) as sound:
        return round(sound.getnframes() / sound.getframerate(), 3)


def narrate(job, folder, items, report):
    sys.path.insert(0, job["studioVoiceDir"])
    import ostrevane

    settings = {"seed": job["seed"], "language": job["language"], "models": job["modelsRoot"]}
    reference = folder / f"ref_{job['refName']}.wav"
    words = reference.with_suffix(".txt")
    # One reference for all jobs of a folder keeps the voice the same from take to take.
    if job["redesign"] or not (reference.exists() and words.exists()):
        ostrevane.design_voice(SAMPLE, job["description"], str(reference), **settings)
        words.write_text(SAMPLE, encoding="utf-8")
    for i, line in enumerate(job["lines"]):
        if line.strip():
            file = folder / f"n{i:03}.wav"
            ostrevane.speak(line, str(reference), words.read_text(encoding="utf-8"), str(file), **settings)
            items.append({"i": i, "file": file.name, "dur": seconds_of(file)})
        if i % 10 == 9:
            report(ok=True, partial=True)
    return reference.name


def main():
    job = json.loads(Path(sys.argv[1]).read_text(encoding="utf-8"))
    folder = Path(job["outDir"])
    begun = time.time()
    items = []

    def report(**fields):
        draft = folder / "result.json.tmp"
        draft.write_text(json.dumps({**fields, "items": items}), encoding="utf-8")
        draft.replace(folder / "result.json")

    try:
        reference = narrate(job, folder, items, report)
    except Exception as error:
        report(ok=False, error=f"The voice engine failed: {error}", trace=traceback.format_exc())
        return 1
    report(ok=True, ref=reference, seconds=round(time.time() - begun, 1))
    return 0


sys.exit(main())
