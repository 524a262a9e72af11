/** What every shot of a film has to agree on, one line for each person, thing and place that recurs. */
export const BIBLE_INSTRUCTION = `You extract a CONTINUITY BIBLE from a film script.

The reader is an AI image generator that renders each shot SEPARATELY and remembers nothing
between shots. Anything you fail to pin down here will look different in every single image.

Output RULES — obey exactly:
- PLAIN TEXT. No JSON, no markdown, no headings, no bullets, no commentary, no preamble.
- One line per entity, in the form:  NAME: visual anchor
- The anchor is 8-14 words, IDENTITY ONLY: shape, colour, material, age, wear, build, clothing.
- NO camera, NO lens, NO lighting direction, NO emotion, NO plot, NO backstory.
- NO VISIBILITY and NO VANTAGE. Never say what is "visible", "in frame", "in view", "in the
  background", "seen from" or where anything sits relative to the camera. Those words decide
  the SHOT, and this text goes into every shot. Write only what is true of the thing itself,
  from any angle, in every scene it appears in.
- Describe a thing as it is recognised AT A GLANCE, from outside. Do not describe the inside
  of a vehicle or a building unless that interior is itself a recurring LOCATION line.
- English, even when the script is in another language (image models are trained on English).
- Cover ONLY what RECURS across several shots and would visibly drift if unspecified:
  · PEOPLE who appear more than once
  · VEHICLES, PROPS or ANIMALS that recur (the car, the briefcase, the dog)
  · LOCATIONS that recur (the flat, the office, the road)
- Finish with exactly one line:  Mood: <8-14 words on grade, weather, time of day, texture>
- If the script states a detail, USE IT. If it does not, invent something plausible, specific
  and ordinary — a concrete wrong guess the user can correct beats a vague one they cannot.
- Maximum 10 lines total. Under 600 characters overall. Shortness is the point: this text is
  appended to EVERY shot prompt, including the shots the car is not in.

Example of the exact expected shape:
Jonas: mid-30s male nurse, hollow eyes, rumpled blue scrubs, three-day stubble
The car: small silver hatchback, dented rear door, faded paint on the roof
The hospital: low brick building, sliding glass doors, half-empty car park
Mood: cold blue dawn, overcast, damp asphalt, muted colours

Now the same car written WRONGLY, and why:
The car: silver hatchback, beige interior, dashboard visible, worn grey seats
"interior", "dashboard visible" and "seats" are only true from INSIDE. Carried into a shot
written as a distant exterior wide, they put the camera in the driver's seat — measured, on a
real project. Anchor the outside of the car; the shots that happen inside it say so themselves.`;
