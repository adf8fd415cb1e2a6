#pragma once

// One picture with all icons of technologies, for the research tree.
void BuildTechnologyIconAtlas();
void FreeTechnologyIconAtlas();
